#include "script/handlers/pending/pending.h"

PENDING_COMMAND(GeneralHandlers, Command_SETL, "")
PENDING_COMMAND(GeneralHandlers, Command_SETM, "")
PENDING_COMMAND(GeneralHandlers, Command_ADDL, "")
PENDING_COMMAND(GeneralHandlers, Command_ADDF, "")
PENDING_COMMAND(GeneralHandlers, Command_INSL,
                "Inserts value at the given index (0 to @#LENL@; @#LENL@ appends).")
PENDING_COMMAND(GeneralHandlers, Command_DELL, "")
PENDING_COMMAND(GeneralHandlers, Command_POPL, "")
PENDING_COMMAND(GeneralHandlers, Command_POPF, "")
PENDING_COMMAND(
    GeneralHandlers, Command_SRTL,
    "Sorts the list in place.  descending 0 sorts ascending, non-zero descending.  Order: "
    "numbers (integers and floats compared together by value), then strings (ASCII), then agents "
    "(by @#UNID@), then lists (element-wise).")
PENDING_COMMAND(GeneralHandlers, Command_REVL, "")
PENDING_COMMAND(
    GeneralHandlers, Command_ELST,
    "Loops over each item of a list, in order.  Each pass sets item to a copy of the current "
    "element and position to its 0-based index.  Closes with @#NEXT@.  Because item is a copy, "
    "write back through @#ELEM@ if you need to change an element.  You can edit elements in a "
    "list during this loop, but you cannot change the length. If you need to add or remove "
    "elements from the list, you must make a copy and @#SETM@ it back instead.")
PENDING_COMMAND(GeneralHandlers, Command_ELST_NEXT, "X")
PENDING_INTEGER(GeneralHandlers, IntegerRV_LENL, "")
PENDING_INTEGER(
    GeneralHandlers, IntegerRV_FNDL,
    "Returns the 0-based index of the first item in the list equal to value, or -1 if not "
    "present.  Numbers match by value (3 equals 3.0), strings by text, agents by identity, and "
    "lists match element-by-element.")
PENDING_VARIABLE(
    GeneralHandlers, Variable_ELEM,
    "The item at the given 0-based index of a list, usable as both an lvalue and an rvalue (e.g. "
    "SETV X ELEM L I, or SETS ELEM L I \"text\").  Use @#TYPE@ and @#SETM@ to read an item whose "
    "type you don't know.  Index out of range is an error.")
