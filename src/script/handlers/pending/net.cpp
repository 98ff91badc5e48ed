#include "script/handlers/pending/pending.h"

PENDING_COMMAND(NetHandlers, Command_NET_LINE, "")
PENDING_COMMAND(NetHandlers, Command_NET_WHON, "")
PENDING_COMMAND(
    NetHandlers, Command_NET_WHOF,
    "Removes a user from the whose wanted list for the target agent.  See @#NET: WHON@.")
PENDING_COMMAND(NetHandlers, Command_NET_WHOD,
                "Dump debugging information about the whose wanted register.")
PENDING_COMMAND(NetHandlers, Command_NET_WRIT, "")
PENDING_COMMAND(
    NetHandlers, Command_NET_HEAR,
    "The target agent will now accept VEXO messages over the network on the specified channel, "
    "and execute their script as appropriate.  Use @#NET: WRIT@ to send the message.")
PENDING_COMMAND(NetHandlers, Command_NET_HEAD,
                "Dump debugging informatino about who is @#NET: HEAR@ing on what channels.")
PENDING_COMMAND(NetHandlers, Command_NET_PASS, "")
PENDING_COMMAND(NetHandlers, Command_NET_WHOZ,
                "Zap the target agent's whose wanted register, removing all entries.")
PENDING_COMMAND(NetHandlers, Command_NET_RUSO, "")
PENDING_COMMAND(NetHandlers, Command_NET_UNIK, "")
PENDING_COMMAND(NetHandlers, Command_NET_STAT, "")
PENDING_INTEGER(NetHandlers, IntegerRV_NET_LINE,
                "Returns 1 if you are connected to the Parlix server, or 0 if you aren't.")
PENDING_INTEGER(NetHandlers, IntegerRV_NET_EXPO, "")
PENDING_INTEGER(
    NetHandlers, IntegerRV_NET_ULIN,
    "Returns 1 if the specified user is online, or 0 if they are offline.  This is slow (i.e. "
    "has to call the server) unless the user is in the whose wanted register of any agent.  Use "
    "@#NET: WHON@ to add a user to the register.")
PENDING_INTEGER(
    NetHandlers, IntegerRV_NET_MAKE,
    "Like @#PRAY MAKE@, only sends the made pray file to the specified user. This will arrive in "
    "their inbox, where it can be read with normal PRAY commands and deleted with @#PRAY KILL@.")
PENDING_INTEGER(NetHandlers, IntegerRV_NET_ERRA, "")
PENDING_INTEGER(
    NetHandlers, IntegerRV_NET_RAWE,
    "Returns an internal error code from Parlix.  Only use this for display and diagnostic "
    "purpose, use @#NET: ERRA@ for documented error codes which you can rely on.")
PENDING_STRING(
    NetHandlers, StringRV_NET_USER,
    "Returns the user's numeric Parlix id, or an empty string if they have never logged in with "
    "this world since they last changed user name.")
PENDING_STRING(NetHandlers, StringRV_NET_FROM, "")
PENDING_STRING(
    NetHandlers, StringRV_NET_HOST,
    "Returns the hostname, port, id and friendly name on that host that we are currently "
    "connected to, or empty string if offline.  The fields are space separated, although the "
    "last field (friendly name) may contain spaces.")
PENDING_STRING(NetHandlers, StringRV_NET_PASS,
               "Returns the currently set username, as selected with @#PASS@.")
PENDING_STRING(NetHandlers, StringRV_NET_WHAT, "")
