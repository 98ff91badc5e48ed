#include "agents/agent_manager.h"
#include "creature/creature.h"
#include "creature/linguistic_faculty.h"
#include "foundation/game_time.h"
#include "heredity/history.h"
#include "script/handlers/handlers.h"
#include "script/vexo_machine.h"
#include "world/world.h"

namespace {

HistoryStore& Histories() {
    return World::Current()->GetHistories();
}

CreatureHistory& FetchHistory(VEXOMachine& machine) {
    return Histories().GetCreatureHistory(machine.FetchString());
}

// The operands that name an event. Later operands can run scripts, and these wipe the history: look
// it up behind the last one.
class EventOperand {
public:
    explicit EventOperand(VEXOMachine& machine)
        : moniker(machine.FetchString()), number(machine.FetchInteger()) {
        Get();
    }
    LifeEvent& Get() const {
        std::vector<LifeEvent>& events = Histories().GetCreatureHistory(moniker).events;
        const auto index = static_cast<std::size_t>(number);
        if (index >= events.size()) VEXOMachine::ThrowRunError(RunError::NoLifeEvent);
        return events[index];
    }

private:
    std::string moniker;
    std::int32_t number;
};

const LifeEvent& FetchEvent(VEXOMachine& machine) {
    return EventOperand(machine).Get();
}

// Ticks are counted from the world's beginning.
std::uint32_t FetchTick(VEXOMachine& machine) {
    return static_cast<std::uint32_t>(machine.FetchInteger());
}

}  // namespace

// ---- Recording ----------------------------------------------------------------------------------

HELP(HistoryHandlers, Command_HIST_EVNT) =
    "Adds a life event to the history of a moniker, with the time, the place and the age of the "
    "creature.  Event_type is one of those listed under @#HIST TYPE@, or from 100 on one of your "
    "own.  What the two related monikers mean depends on it.  The script @#Life Event@ of all "
    "agents runs afterwards.";
void HistoryHandlers::Command_HIST_EVNT(VEXOMachine& machine) {
    const std::string moniker = machine.FetchString();
    const std::int32_t type = machine.FetchInteger();
    const std::string first = machine.FetchString();
    const std::string second = machine.FetchString();
    Histories().GetCreatureHistory(moniker).AddEvent(type, first, second);
}

HELP(HistoryHandlers,
     Command_HIST_UTXT) = "Sets the text that goes with a life event, which is yours to use.";
void HistoryHandlers::Command_HIST_UTXT(VEXOMachine& machine) {
    const EventOperand event(machine);
    std::string text = machine.FetchString();
    event.Get().userText = std::move(text);
}

HELP(HistoryHandlers, Command_HIST_NAME) =
    "Names the creature of a moniker.  If it is in the world it also learns its new name.";
void HistoryHandlers::Command_HIST_NAME(VEXOMachine& machine) {
    const std::string moniker = machine.FetchString();
    const std::string name = machine.FetchString();
    CreatureHistory& history = Histories().GetCreatureHistory(moniker);
    if (history.name == name) return;
    history.name = name;
    const AgentHandle bearer = AgentManager::Instance().FindCreatureByMoniker(moniker);
    if (!bearer.IsLive()) return;
    bearer.GetCreatureReference().GetLinguisticFaculty().SetVocabularyWord(LinguisticFaculty::names,
                                                                           0, name, false);
}

HELP(HistoryHandlers, Command_HIST_WIPE) =
    "Removes the whole history of a moniker, with its photographs.  That is refused while the "
    "creature, its body or its genome is in the world: @#OOWW@ must be 0, 4, 6 or 7.";
void HistoryHandlers::Command_HIST_WIPE(VEXOMachine& machine) {
    const std::string moniker = machine.FetchString();
    switch (Histories().GetMonikerStatus(moniker)) {
        case HistoryStore::unknown:
        case HistoryStore::away:
        case HistoryStore::dead:
        case HistoryStore::unreferenced:
            Histories().WipeHistory(moniker);
            return;
        default:
            VEXOMachine::ThrowRunError(RunError::CantWipeHistory);
    }
}

HELP(HistoryHandlers, Command_HIST_FOTO) =
    "Sets the photograph that goes with a life event, a file that @#SNAP@ has taken; \"\" for "
    "none.  The file of the photograph before it goes away in time.";
void HistoryHandlers::Command_HIST_FOTO(VEXOMachine& machine) {
    const EventOperand event(machine);
    std::string photo = machine.FetchString();
    LifeEvent& changed = event.Get();
    changed.GiveUpPhoto();
    changed.photo = std::move(photo);
}

// ---- Events -------------------------------------------------------------------------------------

HELP(HistoryHandlers, IntegerRV_HIST_COUN) =
    "Returns the number of life events in the history of a moniker, 0 when there is none.";
std::int32_t HistoryHandlers::IntegerRV_HIST_COUN(VEXOMachine& machine) {
    const CreatureHistory* history = Histories().FindHistory(machine.FetchString());
    return history ? static_cast<std::int32_t>(history->events.size()) : 0;
}

HELP(HistoryHandlers, IntegerRV_HIST_TYPE) =
    "Returns what kind of life event it is.  Event_no counts from 0 to @#HIST COUN@ less one.<br>0 "
    "- conceived, by a mother and a father<br>1 - spliced from two genomes<br>2 - engineered by "
    "people; the second moniker is the name of the genome file<br>3 - born, to these parents<br>4 "
    "- reached another age<br>5 - exported<br>6 - imported<br>7 - died<br>8 - became pregnant: the "
    "child and its father<br>9 - made somebody pregnant: the child and its mother<br>10 - a child "
    "was born: the child and its other parent<br>11 - was laid by its mother<br>12 - laid an "
    "egg<br>13 - photographed<br>14 - cloned from that genome<br>15 - somebody was cloned from it: "
    "the clone<br>16 - went away through the network<br>17 - came in through the network<p>The "
    "first event of a history is one of 0, 1, 2 and 14.  Events 11 to 13, and your own from 100 "
    "on, are there only when scripts add them with @#HIST EVNT@.";
std::int32_t HistoryHandlers::IntegerRV_HIST_TYPE(VEXOMachine& machine) {
    return FetchEvent(machine).type;
}

HELP(HistoryHandlers, IntegerRV_HIST_WTIK) =
    "Returns when a life event happened, in ticks of the world it happened in.  See also @#WTIK@, "
    "and @#HIST SEAN@ and the like to make a date of it.";
std::int32_t HistoryHandlers::IntegerRV_HIST_WTIK(VEXOMachine& machine) {
    return FetchEvent(machine).worldTick;
}

HELP(HistoryHandlers, IntegerRV_HIST_TAGE) =
    "Returns the age of the creature at a life event, in ticks as by @#TAGE@; -1 when there was "
    "only its genome.";
std::int32_t HistoryHandlers::IntegerRV_HIST_TAGE(VEXOMachine& machine) {
    return FetchEvent(machine).ageInTicks;
}

HELP(HistoryHandlers,
     IntegerRV_HIST_RTIM) = "Returns when a life event happened in real time, as @#RTIM@ tells it.";
std::int32_t HistoryHandlers::IntegerRV_HIST_RTIM(VEXOMachine& machine) {
    return static_cast<std::int32_t>(FetchEvent(machine).realTime);
}

HELP(HistoryHandlers, IntegerRV_HIST_CAGE) =
    "Returns the life stage of the creature at a life event, as @#CAGE@ tells it; -1 when there "
    "was only its genome.";
std::int32_t HistoryHandlers::IntegerRV_HIST_CAGE(VEXOMachine& machine) {
    return FetchEvent(machine).lifeStage;
}

HELP(HistoryHandlers, StringRV_HIST_MON1) =
    "Returns the first moniker that goes with a life event.  @#HIST TYPE@ tells whose it is.";
void HistoryHandlers::StringRV_HIST_MON1(VEXOMachine& machine, std::string& result) {
    result = FetchEvent(machine).moniker1;
}

HELP(HistoryHandlers, StringRV_HIST_MON2) =
    "Returns the second moniker that goes with a life event.  @#HIST TYPE@ tells whose it is.";
void HistoryHandlers::StringRV_HIST_MON2(VEXOMachine& machine, std::string& result) {
    result = FetchEvent(machine).moniker2;
}

HELP(HistoryHandlers,
     StringRV_HIST_UTXT) = "Returns the text that @#HIST UTXT@ has given to a life event.";
void HistoryHandlers::StringRV_HIST_UTXT(VEXOMachine& machine, std::string& result) {
    result = FetchEvent(machine).userText;
}

HELP(HistoryHandlers, StringRV_HIST_FOTO) =
    "Returns the name of the photograph that @#HIST FOTO@ has given to a life event, or \"\".";
void HistoryHandlers::StringRV_HIST_FOTO(VEXOMachine& machine, std::string& result) {
    result = FetchEvent(machine).photo;
}

HELP(HistoryHandlers,
     StringRV_HIST_WNAM) = "Returns the name of the world in which a life event happened.";
void HistoryHandlers::StringRV_HIST_WNAM(VEXOMachine& machine, std::string& result) {
    result = FetchEvent(machine).worldName;
}

HELP(HistoryHandlers, StringRV_HIST_WUID) =
    "Returns the unique identifier of the world in which a life event happened (see @#WUID@).";
void HistoryHandlers::StringRV_HIST_WUID(VEXOMachine& machine, std::string& result) {
    result = FetchEvent(machine).worldUID;
}

HELP(HistoryHandlers,
     StringRV_HIST_NETU) = "Returns who was online when a life event happened, or \"\" for nobody.";
void HistoryHandlers::StringRV_HIST_NETU(VEXOMachine& machine, std::string& result) {
    result = FetchEvent(machine).networkUser;
}

HELP(HistoryHandlers, IntegerRV_HIST_FIND) =
    "Searches for a life event of a certain @#HIST TYPE@ for the given moniker.  The search begins "
    "at the life event <b>after</b> the from index.  Specify -1 to find the first event.  Returns "
    "the event number, or -1 if there is no matching event.";
std::int32_t HistoryHandlers::IntegerRV_HIST_FIND(VEXOMachine& machine) {
    const std::string moniker = machine.FetchString();
    const std::int32_t type = machine.FetchInteger();
    const std::int32_t from = std::max(-1, machine.FetchInteger());
    const std::vector<LifeEvent>& events = Histories().GetCreatureHistory(moniker).events;
    for (std::size_t i = std::size_t(from + std::int64_t{1}); i < events.size(); ++i) {
        if (events[i].type == type) return static_cast<std::int32_t>(i);
    }
    return -1;
}

HELP(HistoryHandlers, IntegerRV_HIST_FINR) =
    "Searches backwards, as @#HIST FIND@ does forwards: from the life event before before_index, "
    "or from the last one when that is -1.";
std::int32_t HistoryHandlers::IntegerRV_HIST_FINR(VEXOMachine& machine) {
    const std::string moniker = machine.FetchString();
    const std::int32_t type = machine.FetchInteger();
    const std::int32_t before = machine.FetchInteger();
    const std::vector<LifeEvent>& events = Histories().GetCreatureHistory(moniker).events;
    const auto count = static_cast<std::int32_t>(events.size());
    for (std::int32_t i = (before < 0 || before > count ? count : before) - 1; i >= 0; --i) {
        if (events[static_cast<std::size_t>(i)].type == type) return i;
    }
    return -1;
}

// ---- Creatures ----------------------------------------------------------------------------------

HELP(HistoryHandlers, StringRV_HIST_NAME) = "Returns the name of a creature, in the world or not.";
void HistoryHandlers::StringRV_HIST_NAME(VEXOMachine& machine, std::string& result) {
    result = FetchHistory(machine).name;
}

HELP(HistoryHandlers, IntegerRV_HIST_GEND) =
    "Returns the sex of a creature: 1 male, 2 female, -1 when none was made of the genome yet.";
std::int32_t HistoryHandlers::IntegerRV_HIST_GEND(VEXOMachine& machine) {
    return FetchHistory(machine).gender;
}

HELP(HistoryHandlers, IntegerRV_HIST_GNUS) =
    "Returns the genus of a creature, as in its classifier; 0 when it isn't known.";
std::int32_t HistoryHandlers::IntegerRV_HIST_GNUS(VEXOMachine& machine) {
    return FetchHistory(machine).genus + 1;
}

HELP(HistoryHandlers, IntegerRV_HIST_VARI) =
    "Returns the variant of a creature, 1 to 8; -1 when none was made of the genome yet.";
std::int32_t HistoryHandlers::IntegerRV_HIST_VARI(VEXOMachine& machine) {
    return FetchHistory(machine).variant;
}

HELP(HistoryHandlers, IntegerRV_HIST_MUTE) =
    "Returns how many changes there were in the genes when its parents' genomes were crossed; -1 "
    "when that isn't known.";
std::int32_t HistoryHandlers::IntegerRV_HIST_MUTE(VEXOMachine& machine) {
    return FetchHistory(machine).pointMutations;
}

HELP(HistoryHandlers, IntegerRV_HIST_CROS) =
    "Returns how often the genes changed from one parent to the other when their genomes were "
    "crossed; -1 when that isn't known.";
std::int32_t HistoryHandlers::IntegerRV_HIST_CROS(VEXOMachine& machine) {
    return FetchHistory(machine).crossoverPoints;
}

HELP(HistoryHandlers,
     IntegerRV_HIST_WVET) = "Returns 1 when a creature has travelled through the network, else 0.";
std::int32_t HistoryHandlers::IntegerRV_HIST_WVET(VEXOMachine& machine) {
    return FetchHistory(machine).warpVeteran;
}

HELP(HistoryHandlers, IntegerRV_OOWW) =
    "Tells how far the creature of a moniker is in the world, or out of it.<br>0 - there is no "
    "history: nobody has it, or it was wiped<br>1 - its genome waits in a slot, for instance in an "
    "egg<br>2 - the creature was made, but not born yet (see @#BORN@)<br>3 - it is in the "
    "world<br>4 - it was exported<br>5 - it is dead, and its body still here<br>6 - it is dead and "
    "gone<br>7 - its genome is in no slot any more";
std::int32_t HistoryHandlers::IntegerRV_OOWW(VEXOMachine& machine) {
    return Histories().GetMonikerStatus(machine.FetchString());
}

HELP(HistoryHandlers, StringRV_HIST_NEXT) =
    "Steps through all monikers that have a history: \"\" gives the first one, each moniker the "
    "next, and the last one \"\".";
void HistoryHandlers::StringRV_HIST_NEXT(VEXOMachine& machine, std::string& result) {
    result = Histories().NextMoniker(machine.FetchString());
}

HELP(HistoryHandlers, StringRV_HIST_PREV) =
    "Steps through all monikers that have a history, as @#HIST NEXT@ does, but backwards.";
void HistoryHandlers::StringRV_HIST_PREV(VEXOMachine& machine, std::string& result) {
    result = Histories().PreviousMoniker(machine.FetchString());
}

// ---- The calendar -------------------------------------------------------------------------------

HELP(HistoryHandlers,
     IntegerRV_HIST_SEAN) = "Returns the season of a given time, as @#SEAN@ does for now.";
std::int32_t HistoryHandlers::IntegerRV_HIST_SEAN(VEXOMachine& machine) {
    return World::Current()->calendar.GetSeason(FetchTick(machine), gameTime.tickLength);
}

HELP(HistoryHandlers,
     IntegerRV_HIST_TIME) = "Returns the time of day of a given time, as @#TIME@ does for now.";
std::int32_t HistoryHandlers::IntegerRV_HIST_TIME(VEXOMachine& machine) {
    return World::Current()->calendar.GetTimeOfDay(FetchTick(machine), gameTime.tickLength);
}

HELP(HistoryHandlers, IntegerRV_HIST_YEAR) =
    "Returns the number of years before a given time, as @#YEAR@ does for now.";
std::int32_t HistoryHandlers::IntegerRV_HIST_YEAR(VEXOMachine& machine) {
    return World::Current()->calendar.GetYear(FetchTick(machine), gameTime.tickLength);
}

HELP(HistoryHandlers, IntegerRV_HIST_DATE) =
    "Returns the day of its season for a given time, as @#DATE@ does for now.";
std::int32_t HistoryHandlers::IntegerRV_HIST_DATE(VEXOMachine& machine) {
    return World::Current()->calendar.GetDay(FetchTick(machine), gameTime.tickLength);
}
