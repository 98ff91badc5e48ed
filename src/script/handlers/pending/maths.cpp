#include "script/handlers/pending/pending.h"

PENDING_INTEGER(
    GeneralHandlers, IntegerRV_STOI,
    "Converts a string in decimal to an integer.  Characters in the string after an initial "
    "number are quietly ignored.  If there is no obvious number then zero is returned.")
PENDING_INTEGER(GeneralHandlers, IntegerRV_FTOI, "")
PENDING_INTEGER(GeneralHandlers, IntegerRV_SINS, "")
PENDING_FLOAT(GeneralHandlers, FloatRV_SIN, "Returns sine of theta. Theta should be in degrees.")
PENDING_FLOAT(GeneralHandlers, FloatRV_COS_, "")
PENDING_FLOAT(GeneralHandlers, FloatRV_TAN, "")
PENDING_FLOAT(GeneralHandlers, FloatRV_ASIN, "")
PENDING_FLOAT(GeneralHandlers, FloatRV_ACOS, "")
PENDING_FLOAT(GeneralHandlers, FloatRV_ATAN, "")
PENDING_FLOAT(GeneralHandlers, FloatRV_SQRT, "")
PENDING_FLOAT(GeneralHandlers, FloatRV_DIST, "")
PENDING_FLOAT(GeneralHandlers, FloatRV_DSQP, "")
PENDING_FLOAT(
    GeneralHandlers, FloatRV_STOF,
    "Converts a string in decimal to a floating point number.  Characters in the string after an "
    "initial number are quietly ignored.  If there is no obvious number then zero is returned.")
PENDING_FLOAT(GeneralHandlers, FloatRV_ITOF, "")
PENDING_STRING(GeneralHandlers, StringRV_UPPA, "")
PENDING_STRING(GeneralHandlers, StringRV_LOWA, "")
