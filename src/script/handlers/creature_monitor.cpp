// Watching what happens inside a creature. The answers are meant for tools.

#include <algorithm>
#include <memory>

#include "creature/brain/brain.h"
#include "creature/monitor.h"
#include "script/handlers/creature_access.h"
#include "script/handlers/handlers.h"
#include "script/request.h"

HELP(MonitorHandlers, Command_MON_OPEN) =
    "Begins to watch the creature @#TARG@.  From now on it keeps its latest 4096 events for @#MON: "
    "EVNT@, and what changed its chemicals for @#MON: CHEM@.  It stops by itself when neither is "
    "asked for a minute.  Watching is never saved.";
void MonitorHandlers::Command_MON_OPEN(VEXOMachine& machine) {
    Creature& creature = RequireCreatureTarg(machine);
    if (CreatureMonitor* monitor = creature.GetMonitor()) {
        monitor->NoteReader();
    } else {
        creature.AttachMonitor(std::make_unique<CreatureMonitor>());
    }
}

HELP(MonitorHandlers, Command_MON_SHUT) = "Ends what @#MON: OPEN@ has begun.";
void MonitorHandlers::Command_MON_SHUT(VEXOMachine& machine) {
    RequireCreatureTarg(machine).AttachMonitor(nullptr);
}

HELP(MonitorHandlers, Command_MON_EVNT) =
    "Sends the events of the creature @#TARG@ that came behind event number cursor to the output "
    "stream, as many as fit into max_bytes:<p>MONEVT1|session|oldest|next|world_tick|engine_tick|, "
    "then the events, and last END|count|last|.  Ask next time with last as the cursor.<p>Each "
    "event is seq|world_tick|engine_tick|type|field_count| and so many fields, each with | behind "
    "it.  The first six tell the script that brought it about: "
    "family|genus|species|event|owner|position|; -1 where there was none.  The types:<br>STIM - a "
    "stimulus reached it<br>DECN - another decision<br>ATTN - its attention went elsewhere<br>INVL "
    "- an involuntary action<br>LIFE - another state of life, such as sleep<br>AGED - another "
    "stage of life<br>INST - an instinct was dreamt<br>KNOW - what it would do about a "
    "drive<br>CHEM, DRIV - these commands were used on it<br>RWRD - its brain was rewarded or "
    "punished<p>See @#MON: OPEN@.";
void MonitorHandlers::Command_MON_EVNT(VEXOMachine& machine) {
    const std::int32_t cursor = machine.FetchInteger();
    const std::int32_t limit = machine.FetchInteger();
    if (cursor < 0 || limit < 0) VEXOMachine::ThrowRunError(RunError::OutOfRange);
    std::ostream& output = machine.RequireOutput();
    if (CreatureMonitor* monitor = RequireCreatureTarg(machine).GetMonitor()) {
        monitor->NoteReader();
        monitor->WriteEvents(output, cursor, std::min<std::size_t>(limit, GetRoomInAnswer(output)));
    } else {
        output << "MONEVT1|0|0|0|0|0|END|0|" << cursor << '|';
    }
}

HELP(MonitorHandlers, Command_MON_CHEM) =
    "Sends to the output stream what has changed a chemical of the creature @#TARG@ since "
    "@#MON: OPEN@; -1 stands for all chemicals.  The answer is "
    "MONCHEM1|session|world_tick|engine_tick|count|, and for each source "
    "chemical|source|detail1|detail2|detail3|detail4|total|changes|last_engine_tick|.  The "
    "sources:<br>0 - unknown<br>1 - stimulus: its number, and the class of who sent it<br>2 - "
    "@#CHEM@: family, genus, species and event of the script<br>3 - @#DRIV@: the same<br>4 - "
    "neuroemitter: its number<br>5 - reaction: organ, and number in it<br>6 - emitter: the "
    "same<br>7 - injury: organ<br>8 - repair: organ<br>9 - energy that an organ used<br>10 - "
    "decay<br>11 - smell<br>12 - instinct<br>13 - genome<br>14 - @#PLMU@<br>15 - anything else";
void MonitorHandlers::Command_MON_CHEM(VEXOMachine& machine) {
    const std::int32_t chemical = machine.FetchInteger();
    if (chemical < -1 || chemical > 255) VEXOMachine::ThrowRunError(RunError::NoChemical);
    std::ostream& output = machine.RequireOutput();
    if (CreatureMonitor* monitor = RequireCreatureTarg(machine).GetMonitor()) {
        monitor->NoteReader();
        monitor->WriteChemicalTotals(output, chemical);
    } else {
        output << "MONCHEM1|0|0|0|0|";
    }
}

// ---- What its brain holds, watched or not -------------------------------------------------------

HELP(MonitorHandlers, Command_MON_INSQ) =
    "Sends the instincts that the creature @#TARG@ has still to dream to the output stream, the "
    "next one first:<p>MONINSQ1|dreaming|count|, and for each instinct three times "
    "lobe|stored_neuron|neuron|, then decision|drive|amount|.  See also @#INS#@.";
void MonitorHandlers::Command_MON_INSQ(VEXOMachine& machine) {
    const Brain& brain = RequireCreatureTarg(machine).GetBrain();
    const auto& instincts = brain.GetInstincts();
    MonitorReply reply;
    reply.AppendText("MONINSQ1");
    reply.AppendInt(brain.IsDreaming());
    reply.AppendInt(static_cast<std::int32_t>(instincts.size()));
    std::for_each(instincts.rbegin(), instincts.rend(),
                  [&reply](const auto& instinct) { reply.AppendInstinct(instinct->GetDetails()); });
    machine.RequireOutput() << reply.GetText();
}

HELP(MonitorHandlers, Command_MON_KNOW) =
    "Sends what the creature @#TARG@ would do about each of its drives to the output stream, as "
    "its last dream showed: MONKNOW1|drives|, and for each drive attention|decision|strength|.  -1 "
    "stands for what it hasn't dreamt of yet.";
void MonitorHandlers::Command_MON_KNOW(VEXOMachine& machine) {
    const std::vector<Brain::Knowledge>& knowledge =
        RequireCreatureTarg(machine).GetBrain().GetKnowledge();
    MonitorReply reply;
    reply.AppendText("MONKNOW1");
    reply.AppendInt(static_cast<std::int32_t>(knowledge.size()));
    for (const Brain::Knowledge& answer : knowledge) {
        reply.AppendInt(answer.attention);
        reply.AppendInt(answer.decision);
        reply.AppendFloat(answer.strength);
    }
    machine.RequireOutput() << reply.GetText();
}

HELP(MonitorHandlers, IntegerRV_MON_SESN) =
    "Returns the target creature's monitor session number, or 0 if monitoring is off. Use "
    "<tt>OUTV MON: SESN</tt> to print it. If the session number changes, start the next @#MON: "
    "EVNT@ read with a cursor of 0.";
std::int32_t MonitorHandlers::IntegerRV_MON_SESN(VEXOMachine& machine) {
    const CreatureMonitor* monitor = RequireCreatureTarg(machine).GetMonitor();
    return monitor ? monitor->GetSession() : 0;
}
