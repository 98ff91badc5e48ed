#include "reference/doc_table.h"

const DocTable& AttributeFlagsTable() {
    static const DocTable table = {
        "Attribute Flags",
        {"Number (for @#ATTR@)", "Name", "Description"},
        {
            {"1", "Carryable",
             "Agents can pick this agent up.  Creatures, vehicles and the pointer don't need it."},
            {"2", "Mouseable", "The mouse can pick the agent up."},
            {"4", "@Activateable@",
             "The mouse can activate the agent.  Without this attribute a click on the agent sends "
             "none of the messages that @#CLAC@ and @#CLIK@ set up."},
            {"8", "@Greedy Cabin@",
             "For vehicles: picks up whatever is dropped in the vehicle's cabin."},
            {"16", "@Invisible@",
             "Creatures don't see the agent.  This holds for what they pay attention to, and for "
             "@#ESEE@ and @#STAR@ when a creature is the one who looks."},
            {"32", "@Floatable@",
             "The agent keeps its place on the screen while the view scrolls; @#FLTO@ moves it.  "
             "After @#FREL@ it keeps its place relative to another agent instead."},
            {"64", "Suffer Collisions",
             "The agent collides with the walls of rooms, as far as its @#PERM@ makes them solid."},
            {"128", "Suffer Physics",
             "The agent falls, with gravity, air resistance and friction.  Without this attribute "
             "it just keeps moving with its velocity.  At rest it stays where it is, even when its "
             "floor opens, until something moves it."},
            {"256", "Camera Shy",
             "The agent isn't seen by remote cameras (@#PAT: CMRA@) and in photographs (@#SNAP@).  "
             "For a vehicle this includes everything in it."},
            {"512", "Open Air Cabin",
             "For vehicles: creatures outside can see and activate the passengers, which they "
             "can't otherwise."},
            {"1024", "Rotatable",
             "The agent can be turned with @#SPIN@, @#ROTN@, @#AVEL@ and the other commands for "
             "rotation."},
            {"2048", "Presence",
             "The agent takes up room as a circle.  When it touches another agent with a presence, "
             "its Impact script (number 8) runs."},
            {"4096", "Restricted Cabin",
             "For vehicles: a creature inside keeps its pose in place of walking about the cabin, "
             "and moves again when the vehicle drops it."},
            {"8192", "Click Through",
             "The pointer takes no notice of the agent: clicks, picking up, @#HOTS@ and @#HOTP@ go "
             "to whatever lies behind it, although the agent is drawn in front.  @#HOTR@ and "
             "@#HOTA@ still find it."},
        }};
    return table;
}

const DocTable& CreaturePermissionsTable() {
    static const DocTable table = {"Creature Permissions",
                                   {"Number (for @#BHVR@)", "Name", "Description"},
                                   {
                                       {"1", "Activate 1", "Creatures may activate 1 this agent."},
                                       {"2", "Activate 2", "Creatures may activate 2 this agent."},
                                       {"4", "Deactivate", "Creatures may deactivate this agent."},
                                       {"8", "Hit", "Creatures may hit this agent."},
                                       {"16", "Eat", "Creatures may eat this agent."},
                                       {"32", "Pick Up", "Creatures may pick this agent up."},
                                   }};
    return table;
}
