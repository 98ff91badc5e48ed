// Lets the creatures of the starter game live on their own, as fast as it goes, and tells what
// became of them: build/release/vivarions_lives [HOURS [SEED [SCRIPT]]]. The script runs first.

#include <cstdio>
#include <map>
#include <memory>
#include <sstream>
#include <vector>

#include "creature/creature.h"
#include "creature/life_faculty.h"
#include "creature/monitor.h"
#include "foundation/numbers.h"
#include "support/starter_world.h"

namespace {

constexpr int second = 20;
// Times are in ticks: 20 a second, 72000 an hour.
constexpr int hour = 3600 * second;

// What happened since the last printed line. The doubles are sums over samples, one for each
// living creature at each look, and become averages when divided by their number.
struct Hour {
    int hatched = 0;
    int diedOfAge = 0;
    int diedOtherwise = 0;
    int vain = 0;   // acts that disappointed
    int hurts = 0;  // whatever hurt them
    int meals = 0;
    int matings = 0;
    double samples = 0;
    double hungry = 0;
    double hurt = 0;
    double starving = 0;
    double asleep = 0;
};

struct Experience {
    int vain = 0;
    int hurts = 0;
    double samples = 0;
};

// Has to look again and again while the world runs. Each look reads the events that are new since
// the last one and takes a sample of the living.
class Observer {
public:
    void Look() {
        for (const AgentHandle& handle : AgentManager::Instance().GetCreatures()) {
            if (!handle.IsLive()) continue;
            Creature& creature = handle.GetCreatureAgentReference();
            const std::int32_t id = creature.GetUniqueId();
            if (!creature.GetMonitor()) {
                // A creature without a monitor is new, unless its id is known; then it isn't
                // counted again. Either way the new monitor is read from the start.
                if (!cursors.contains(id)) ++now.hatched;
                cursors[id] = 0;
                creature.AttachMonitor(std::make_unique<CreatureMonitor>());
            }
            creature.GetMonitor()->NoteReader();
            // Counted from 1: an age of 100000 ticks is in hour 2.
            Experience& lived = byAge[creature.GetLifeFaculty().ageInTicks / hour + 1];
            // ReadEvents adds only to the totals, so the difference is this creature's share: from
            // 12 to 15 puts 3 on its hour of life.
            const int vain = now.vain, hurts = now.hurts;
            ReadEvents(*creature.GetMonitor(), cursors[id]);
            lived.vain += now.vain - vain;
            lived.hurts += now.hurts - hurts;
            // Comes after the reading, so that the death itself is counted, while the dead add no
            // samples.
            if (creature.GetLifeFaculty().GetState() == LifeFaculty::dead) continue;
            ++now.samples;
            ++lived.samples;
            now.hurt += creature.GetDriveLevel(0);
            now.hungry += creature.GetDriveLevel(1);
            // Adds 1 or 0, which makes the average the share of samples above 0.9.
            now.starving += creature.GetDriveLevel(1) > 0.9f;
            const auto state = creature.GetLifeFaculty().GetState();
            now.asleep += state == LifeFaculty::asleep || state == LifeFaculty::dreaming;
        }
    }

    Hour now;
    std::map<int, Experience> byAge;  // by the hour of their lives that they are in

private:
    void ReadEvents(const CreatureMonitor& monitor, std::int32_t& cursor) {
        std::stringstream text;
        monitor.WriteEvents(text, cursor, 10'000'000);
        const auto next = [&text] {
            std::string field;
            std::getline(text, field, '|');
            return field;
        };
        // Six fields stand before the first event.
        for (int i = 0; i < 6; ++i)
            next();
        while (true) {
            const std::string number = next();
            // A failed read has to end the loop as well, since std::stoi throws on an empty field.
            if (number == "END" || !text) return;
            // Remembers the last event read, where the next look goes on.
            cursor = std::stoi(number);
            next();
            next();
            const std::string name = next();
            // An event is its number, two fields skipped here, its name, the count of its fields
            // and then the fields.
            std::vector<std::string> fields(std::stoul(next()));
            for (std::string& field : fields)
                field = next();
            Count(name, fields);
        }
    }

    void Count(const std::string& name, const std::vector<std::string>& fields) {
        constexpr std::size_t first = 6;  // behind who did it
        if (name == "LIFE" && std::stoi(fields[first + 1]) == LifeFaculty::dead) {
            // Field 8 tells the cause; 4 counts as age and the rest as otherwise.
            ++(fields[first + 2] == "4" ? now.diedOfAge : now.diedOtherwise);
        }
        if (name != "STIM") return;
        const int stimulus = std::stoi(fields[first]);
        now.vain += stimulus == 0;
        now.matings += stimulus == 46;
        now.meals += stimulus >= 77 && stimulus <= 79;
        constexpr std::size_t chemicals = first + 16;
        // Four groups of seven fields, at 22, 29, 36 and 43, each with a number and then an
        // amount. One stimulus can add several hurts.
        for (std::size_t i = 0; i < 4; ++i) {
            const std::size_t at = chemicals + 7 * i;
            now.hurts += fields[at] == "148" && std::stof(fields[at + 1]) > 0;
        }
    }

    // By unique id. Entries stay when a creature is gone.
    std::map<std::int32_t, std::int32_t> cursors;
};

}  // namespace

int main(int count, char** words) {
    const double hours = count > 1 ? ToDouble(words[1]) : 1;
    if (hours <= 0) {
        std::fputs("vivarions_lives [HOURS [SEED [SCRIPT]]]\n", stderr);
        return 2;
    }
    StarterWorld world(count > 2 ? std::uint32_t(ToInt32(std::string_view(words[2]))) : 1);
    if (count > 3) std::printf("%s\n", StarterWorld::Ask(words[3]).c_str());
    Observer observer;
    std::puts(
        "hour living eggs hatched old otherwise | each per hour: meals vain hurts mated | "
        "hungry hurt starving asleep");
    // 40 ticks, so a creature that lives through an hour gives 1800 samples.
    constexpr int look = 2 * second;
    const int total = int(hours * hour);
    for (int tick = look; tick <= total; tick += look) {
        StarterWorld::Tick(look);
        observer.Look();
        // Prints at full hours and at the end: 1.5 hours give lines at ticks 72000 and 108000.
        if (tick % hour != 0 && tick != total) continue;
        const Hour& h = observer.now;
        // At least 1, so an hour with nobody alive doesn't divide by zero.
        const double all = std::max(1.0, h.samples);
        // Hours lived by all creatures together: 18000 samples * 40 / 72000 = 10. Then 30 meals
        // print as 3.0.
        const double lived = all * look / hour;
        std::printf("%4.1f %6s %4s %7d %3d %9d | %5.1f %5.1f %5.1f %5.2f | %.2f %.2f %.3f %.2f\n",
                    double(tick) / hour,
                    StarterWorld::Ask("setv va00 0 enum 4 0 0 doif dead eq 0 addv va00 1 endi next "
                                      "outv va00")
                        .c_str(),
                    StarterWorld::Ask("outv totl 2 2 0").c_str(), h.hatched, h.diedOfAge,
                    h.diedOtherwise, h.meals / lived, h.vain / lived, h.hurts / lived,
                    h.matings / lived, h.hungry / all, h.hurt / all, h.starving / all,
                    h.asleep / all);
        // Shows each line at once, even when the output goes to a file or a pipe.
        std::fflush(stdout);
        // Starts the next line from zero; the cursors and the counts by age go on.
        observer.now = {};
    }
    // Another line LEARN in content/art/breed shows what they would do without learning.
    for (const auto& [age, e] : observer.byAge) {
        const double lived = std::max(1.0, e.samples) * look / hour;
        std::printf("in hour %d of a life: %5.1f in vain, %4.1f hurts\n", age, e.vain / lived,
                    e.hurts / lived);
    }
    std::fputs(world.game.Read("vivarions_engine_logfile.txt").c_str(), stdout);
}
