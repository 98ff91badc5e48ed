// Creatures think of agents by categories, such as toys or food.

#include "agents/agent_categories.h"
#include "agents/agent_spatial_index.h"
#include "creature/sensory_faculty.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

HELP(CreatureHandlers, IntegerRV_CATI) =
    "Returns the category that creatures put agents of this class into, or -1 when there is none.  "
    "The catalogue's \"Agent Classifiers\" say which is which.";
std::int32_t CreatureHandlers::IntegerRV_CATI(VEXOMachine& machine) {
    return AgentCategories::Instance().FindCategory(FetchClassifier(machine));
}

HELP(CreatureHandlers, StringRV_CATX) =
    "Returns the name of a category, such as \"toy\"; nothing when there is no such category.";
void CreatureHandlers::StringRV_CATX(VEXOMachine& machine, std::string& result) {
    const auto category = static_cast<std::size_t>(machine.FetchInteger());
    const auto& categories = AgentCategories::Instance().categories;
    result = category < categories.size() ? categories[category].name : "";
}

HELP(CreatureHandlers, Command_CATO) =
    "Puts @#TARG@ into a category, whatever its class; with -1 its class counts again.";
void CreatureHandlers::Command_CATO(VEXOMachine& machine) {
    const std::int32_t category = machine.FetchInteger();
    Agent& targ = RequireTarg(machine);
    targ.categoryOverride = category;
    AgentSpatialIndex::Instance().CategoryChanged(targ);
}

HELP(CreatureHandlers, IntegerRV_CATA) =
    "Returns the category of @#TARG@ for creatures: the one that the @#CATO@ command gave it, or "
    "else that of its class, or -1.";
std::int32_t CreatureHandlers::IntegerRV_CATA(VEXOMachine& machine) {
    RequireTarg(machine);
    return GetCategoryIdOfAgent(machine.GetTarg());
}
