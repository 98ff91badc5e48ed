/*
 * Lists the messages to agents by number for the reference page, and links those that run a script
 * to that script's name. The table is built at the first call and handed out by reference.
 */
#include "reference/doc_table.h"

const DocTable& MessageNumbersTable() {
    // A message doesn't have to share its number with its script: message 0 runs "Activate 1",
    // which is script 1, message 1 runs script 2, and message 2 runs "Deactivate", which is script
    // 0. "Hit" and "Eat" are 3 and 12 in both tables. A link such as "@#Hit@" finds its place in
    // the marked name "@Hit@" of ScriptNumbersTable, so a script renamed there has to be renamed
    // here too.
    static const DocTable table = {
        "Message Numbers",
        {"Number", "Name", "Description"},
        {
            {"0", "Activate 1",
             "Runs the agent's @#Activate 1@ script.  When a creature sends the message, and the "
             "permissions set with @#BHVR@ don't let creatures activate the agent so, the script "
             "isn't run."},
            {"1", "Activate 2",
             "Runs the agent's @#Activate 2@ script, if the permissions set with @#BHVR@ allow "
             "it."},
            {"2", "Deactivate",
             "Runs the agent's @#Deactivate@ script, if the permissions set with @#BHVR@ allow "
             "it."},
            {"3", "Hit",
             "Runs the agent's @#Hit@ script.  A creature's message isn't even sent when the "
             "permissions set with @#BHVR@ forbid hitting the agent."},
            {"4", "Pickup",
             "The agent is picked up by the agent that sent the message (see @#FROM@), if the "
             "permissions set with @#BHVR@ allow it."},
            {"5", "Drop", "Drops the agent, if something carries it."},
            {"12", "Eat",
             "Runs the agent's @#Eat@ script, if the permissions set with @#BHVR@ allow it."},
            {"13", "Hold Hands", "Makes a creature hold hands with the pointer."},
            {"14", "Stop Holding Hands",
             "Makes a creature let go of the pointer's hand.  Messages take a tick to arrive, so "
             "@#NOHH@ is quicker."},
        }};
    return table;
}
