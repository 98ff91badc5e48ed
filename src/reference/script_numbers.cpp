/*
 * Lists the scripts of agents and creatures by number for the reference page, with what makes them
 * run and what they find in their parameters. The table is one static object, built at the first
 * call and handed out by reference, so later calls read the same rows. On the page the marks in
 * its cells become links and anchors. Texts elsewhere depend on those anchors: MessageNumbersTable
 * links to several of the names marked here, so renaming a script means looking for links to its
 * old name as well.
 */
#include "reference/doc_table.h"

// The names go into the syntax file as well.
const DocTable& ScriptNumbersTable() {
    // A name between @ signs, such as "@Timer@", is also an anchor on the page; one without them,
    // such as "Pickup", gets none. Whoever reads the names for another purpose has to allow for
    // the marks. One @ too many in a cell would shift the pairs after it, so the character itself
    // has to be written as an entity. Two blocks run in parallel, 16 to 31 for agents and 32 to 47
    // for creatures, and the same decision differs by 16: "Eat" is 28 and 44, "Hit" is 29 and 45.
    static const DocTable table = {
        "Script Numbers",
        {"Number", "Name", "Description"},
        {
            {"0", "@Deactivate@", "Runs when the agent gets a deactivate message."},
            {"1", "@Activate 1@", "Runs when the agent gets an activate 1 message."},
            {"2", "@Activate 2@", "Runs when the agent gets an activate 2 message."},
            {"3", "@Hit@", "Runs when the agent gets a hit message."},
            {"4", "Pickup", "Runs when the agent has been picked up, but not by a vehicle."},
            {"5", "Drop", "Runs when the agent has been dropped, but not by a vehicle."},
            {"6", "Collision",
             "Runs when the agent collides with an obstacle.  @#_P1_@ and @#_P2_@ are the x and y "
             "parts of its velocity then."},
            {"7", "Bump", "Runs when a creature walks into a wall."},
            {"8", "Impact",
             "Runs when the agent touches another one.  Both need to have their presence switched "
             "on."},
            {"9", "@Timer@", "Runs again and again, as often as @#TICK@ says."},
            {"10", "Constructor", "Runs when the agent has been made."},
            {"12", "@Eat@", "Runs when the creature eats something."},
            {"13", "Start Hold Hands", "Runs when a creature takes the pointer's hand."},
            {"14", "Stop Hold Hands", "Runs when a creature lets go of the pointer's hand."},
            {},
            {"16", "Quiescent on Agents",
             "The scripts 16 to 31 run on a creature that has decided to do something while it "
             "pays attention to an ordinary agent, called IT here, and carry out what it decided.  "
             "For 17 to 22, 28 and 29 the engine first looks for such a script of the agent's own "
             "family (its genus and species may be 0): that one then runs on the creature instead, "
             "with @#OWNR@ the creature and @#_IT_@ the agent, and may run the creature's own "
             "script with @#CALL@.  The catalogue's \"Action Script To Neuron Mappings\" says "
             "which decision of the brain runs which script.  This one stands and watches IT."},
            {"17", "Activate 1 on Agents", "Activates IT in the first way."},
            {"18", "Activate 2 on Agents", "Activates IT in the second way."},
            {"19", "Deactivate on Agents", "Deactivates IT."},
            {"20", "Approach on Agents", "Walks up to IT and looks at it."},
            {"21", "Retreat on Agents", "Walks or runs away from IT."},
            {"22", "Pickup on Agents", "Picks IT up."},
            {"23", "Drop on Agents", "Drops whatever it carries."},
            {"24", "Need on Agents", "Says what troubles the creature."},
            {"25", "Rest on Agents", "Gets sleepy."},
            {"26", "West on Agents", "Strolls to the west."},
            {"27", "East on Agents", "Strolls to the east."},
            {"28", "Eat on Agents", "Eats IT."},
            {"29", "Hit on Agents", "Hits IT."},
            {"30", "Undefined on Agents", "Has no meaning yet."},
            {"31", "Undefined on Agents", "Has no meaning yet."},
            {},
            {"32", "Quiescent on Vivarions",
             "The scripts 32 to 47 run on a creature that has decided to do something while it "
             "pays attention to another creature, called IT here.  This one stands and twiddles "
             "its thumbs."},
            {"33", "Activate 1 on Vivarions", "A script for mating."},
            {"34", "Activate 2 on Vivarions", "A script for mating."},
            {"35", "Deactivate on Vivarions", "Deactivates IT."},
            {"36", "Approach on Vivarions", "Walks up to IT and looks at it."},
            {"37", "Retreat on Vivarions", "Walks or runs away from IT."},
            {"38", "Pickup on Vivarions", "Picks IT up."},
            {"39", "Drop on Vivarions", "Drops whatever it carries."},
            {"40", "Need on Vivarions", "Says what troubles the creature."},
            {"41", "Rest on Vivarions", "Rests or sleeps."},
            {"42", "West on Vivarions", "Strolls to the west."},
            {"43", "East on Vivarions", "Strolls to the east."},
            {"44", "Eat on Vivarions", "Eats IT."},
            {"45", "Hit on Vivarions", "Hits IT."},
            {"46", "Undefined on Vivarions", "Has no meaning yet."},
            {"47", "Undefined on Vivarions", "Has no meaning yet."},
            {},
            {"64", "Flinch", "An involuntary action: runs when the creature flinches."},
            {"65", "Lay Egg", "An involuntary action: runs when the creature lays an egg."},
            {"66", "Sneeze", "An involuntary action: runs when the creature sneezes."},
            {"67", "Cough", "An involuntary action: runs when the creature coughs."},
            {"68", "Shiver", "An involuntary action: runs when the creature shivers."},
            {"69", "Sleep", "An involuntary action: runs when the creature falls asleep."},
            {"70", "Fainting", "An involuntary action: runs when the creature faints."},
            {"71", "Unassigned", "An involuntary action that has no meaning yet."},
            {"72", "@Die@",
             "A special involuntary action: runs when the creature dies.  The place for showing "
             "how."},
            {},
            {"73", "@Raw Key Down@",
             "Runs when a key is pressed, if the agent has asked for it with @#IMSK@.  @#_P1_@ is "
             "the key's code."},
            {"74", "@Raw Key Up@",
             "Runs when a key is released, if the agent has asked for it with @#IMSK@.  @#_P1_@ is "
             "the key's code."},
            {"75", "@Raw Mouse Move@",
             "Runs when the mouse moves, if the agent has asked for it with @#IMSK@.  @#_P1_@ and "
             "@#_P2_@ are its new x and y position."},
            {"76", "@Raw Mouse Down@",
             "Runs when a mouse button is pressed, if the agent has asked for it with @#IMSK@.  "
             "@#_P1_@ is the button: 1 left, 2 right, 4 middle."},
            {"77", "@Raw Mouse Up@",
             "Runs when a mouse button is released, if the agent has asked for it with @#IMSK@.  "
             "@#_P1_@ is the button: 1 left, 2 right, 4 middle."},
            {"78", "@Raw Mouse Wheel@",
             "Runs when the mouse wheel turns, if the agent has asked for it with @#IMSK@.  "
             "@#_P1_@ tells how far up or down and @#_P2_@ how far to the side, 120 for each "
             "click."},
            {"79", "@Raw Translated Char@",
             "Runs when a character has been typed, if the agent has asked for it with @#IMSK@.  "
             "@#_P1_@ is the character's code.  It may take several keys to type one, as in "
             "Japanese, so this is the script for text; @#PAT: TEXT@ is easier still."},
            {},
            {"92", "UI Mouse Down", "Runs when the mouse clicks on the agent."},
            {},
            {"101", "Pointer Activate 1",
             "Runs on the pointer when it activates an agent in the first way.  The script is "
             "installed for the class of that agent."},
            {"102", "Pointer Activate 2",
             "Runs on the pointer when it activates an agent in the second way.  The script is "
             "installed for the class of that agent."},
            {"103", "Pointer Deactivate",
             "Runs on the pointer when it deactivates an agent.  The script is installed for the "
             "class of that agent."},
            {"104", "Pointer Pickup",
             "Runs on the pointer when it picks an agent up.  The script is installed for the "
             "class of that agent."},
            {"105", "Pointer Drop",
             "Runs on the pointer when it drops an agent.  The script is installed for the class "
             "of that agent."},
            {"110", "Pointer Port Select",
             "Runs on the pointer when the player takes hold of a port."},
            {"111", "Pointer Port Connect",
             "Runs on the pointer when the player has connected two ports."},
            {"112", "Pointer Port Disconnect",
             "Runs on the pointer when the player has disconnected two ports."},
            {"113", "Pointer Port Cancel",
             "Runs on the pointer when the player gives up changing a connection."},
            {"114", "Pointer Port Error",
             "Runs on the pointer when the player tries to make a connection that isn't possible."},
            {"116", "Pointer Clicked Background",
             "Runs on the pointer when it clicks where there is no agent."},
            {"117", "Pointer Action Dispatch",
             "Runs on the pointer to tell it what a click would do to the creature under it.  "
             "@#_P1_@ is 0 for nothing, or when there is no creature, 1 for deactivate (a slap) "
             "and 2 for activate 1 (a tickle)."},
            {"118", "Connection Break",
             "Runs on the agent when one of its connections to other ports breaks because it has "
             "grown too long."},
            {},
            {"120", "@Selected Creature Changed@",
             "Runs on every agent that has this script when @#MIRL@ selects another creature.  "
             "@#_P1_@ is the new creature and @#_P2_@ the one before."},
            {"121", "Vehicle Pickup", "Runs when a vehicle has picked the agent up."},
            {"122", "Vehicle Drop", "Runs when a vehicle has dropped the agent."},
            {"123", "Window Resized",
             "Runs on every agent that has this script when the main view changes its size."},
            {"124", "Got Carried Agent", "Runs when the agent has picked something up."},
            {"125", "Lost Carried Agent", "Runs when the agent has dropped something."},
            {"126", "Make Speech Bubble",
             "Runs on every agent that has this script when a creature speaks, to show what it "
             "says.  @#_P1_@ is the text and @#_P2_@ the creature."},
            {"127", "@Life Event@",
             "Runs when something has happened in the life of a creature, be it an event of the "
             "engine's or one of your own from @#HIST EVNT@.  @#_P1_@ is the creature's moniker "
             "and @#_P2_@ the number of the event in its history."},
            {"128", "World Loaded",
             "Runs when the world has been loaded, whether it is new or comes from a file."},
            {"129", "@Metaroom Changed@",
             "Runs when the main camera has gone to another metaroom, through @#META@, @#CMRT@, "
             "the keys for the next and previous one, or because it follows a creature.  @#_P1_@ "
             "is the new metaroom and @#_P2_@ the one before."},
            {},
            {"135", "Net Online", "Runs when the Parlix server has been reached."},
            {"136", "Net Offline", "Runs when the connection to the Parlix server has ended."},
            {"137", "@User Online@",
             "Runs when a user that the agent watches with @#NET: WHON@ has come online.  @#_P1_@ "
             "is the user's id."},
            {"138", "@User Offline@",
             "Runs when a user that the agent watches with @#NET: WHON@ has gone offline.  @#_P1_@ "
             "is the user's id."},
            {"150", "Creature Navigation Callback Valid It",
             "Runs when a creature approaches something that is there.  _P1_ and _P2_ are its x "
             "and y position.  This script and those up to 160 are for creatures without a body, "
             "made with NEW: CRAG; others walk and grow by themselves."},
            {"151", "Creature Navigation Callback Outside Room System",
             "Runs when a creature approaches something by its smell and is outside all rooms, "
             "where there are no smells to follow."},
            {"152", "Creature Navigation Callback Neighbour",
             "Runs when a creature approaches something that isn't there, by its smell.  _P1_ and "
             "_P2_ are the x and y position of the centre of the room nearby where the smell is "
             "strongest, or weakest when the creature retreats."},
            {"153", "Creature Navigation Callback Link",
             "Like 152, when a link leads to the best room."},
            {"154", "Creature Navigation Callback Current Room Best",
             "Like 152, when the creature is in the best room already."},
            {"160", "Creature Ageing Callback",
             "Runs when the creature is about to grow older.  _P1_ is its next stage of life."},
            {"200", "Mate",
             "Kept for the scripts of mating: tells a male to mate.  The engine never runs it."},
            {"255", "Agent Exception",
             "Runs when the agent tries something with an agent that isn't there, such as reading "
             "@#OVxx@ while the target is @#NULL@.  The script can put the agent's variables in "
             "order.  When @#OWNR@ has no such script, a run error is reported."},
        }};
    // The rows stand in the order of their numbers, which nothing here sorts or checks, so a new
    // script has to be put in its place by hand. Numbers may be missing, as 11 and 15 are. An
    // empty row parts two groups and makes the page repeat the headings, as between 14 and 16.
    // Some rows explain a whole group, as 16, 32 and 150 do, and later ones build on them: IT in
    // 17 has its meaning from 16, and "Like 152" in 153 and 154 needs the row before, so such rows
    // can't be moved or removed alone.
    return table;
}
