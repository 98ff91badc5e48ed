#include "creature/brain/tract.h"

#include <algorithm>
#include <limits>

#include "creature/brain/brain_gene.h"
#include "creature/brain/lobe.h"
#include "creature/monitor.h"
#include "foundation/catalogue.h"
#include "foundation/log.h"
#include "foundation/numbers.h"
#include "foundation/record.h"
#include "heredity/genome.h"

std::int32_t Tract::End::GetSize() const {
    return std::max(std::min(last, lobe->GetNeuronCount() - 1) - first + 1, 0);
}

Tract::Tract()
    : weakListSize(ToInt32(Catalogue::Instance().Get("Migration Parameters", 0))),
      weakStateIndex(ToInt32(Catalogue::Instance().Get("Migration Parameters", 1))) {
    if (weakStateIndex >= SVRule::states) weakListSize = weakStateIndex = 0;
}

Tract::Tract(BrainGene gene, const std::vector<Lobe*>& lobes) : Tract() {
    const auto readEnd = [&](End& end) {
        const std::uint32_t token = gene.ReadToken();
        const auto found = std::find_if(lobes.rbegin(), lobes.rend(),
                                        [&](Lobe* lobe) { return lobe->token == token; });
        if (found != lobes.rend()) end.lobe = *found;
        end.first = gene.ReadShort();
        end.last = gene.ReadShort();
        end.count = gene.ReadShort();
        return LobeTokenText(token);
    };
    tractFlag = true;
    updateTime = gene.ReadShort();
    name = readEnd(source) + "->";
    name += readEnd(destination);
    migrates = gene.ReadByte();
    randomCount = gene.ReadByte();
    source.stateIndex = gene.ReadByte() % SVRule::states;
    destination.stateIndex = gene.ReadByte() % SVRule::states;
    initAlways = gene.ReadByte() & 1;
    gene.Skip(5);
    initRule.ReadGene(gene);
    updateRule.ReadGene(gene);
    if (!source.lobe || !destination.lobe) throw GenomeInitFailedException(6, name);
    if (source.GetSize() == 0 || destination.GetSize() == 0) {
        throw GenomeInitFailedException(7, name);
    }
    Wire();
}

void Tract::Update() {
    if (updateTime == 0) return;
    if (!weakList.empty()) Migrate();

    RuleContext context;
    context.input = RuleContext::Of(source.lobe->GetStates(), RuleItem::Source);
    context.dendrite = RuleContext::Of(states, RuleItem::Dendrite);
    context.neuron = RuleContext::Of(destination.lobe->GetStates(), RuleItem::Neuron);
    context.spare = RuleContext::Of(source.lobe->GetStates(), RuleItem::Spare);
    context.chemicals = chemicals;
    context.learning = tractFlag ? &learning : nullptr;
    static const SVRule nothing;
    const RuleProgram init(initAlways ? initRule : nothing, context);
    const RuleProgram update(updateRule, context);

    Reports reports;
    if (listener && (learning.first.enabled || learning.second.enabled)) reports.emplace();
    RuleItems items;
    items[RuleItem::Spare] = source.lobe->GetWinner();
    const auto follow = [&](std::size_t first, std::size_t count) {
        if (learning.first.enabled || learning.second.enabled) Reinforce(first, count, reports);
    };
    const auto aimAt = [&](std::size_t dendrite, std::size_t from, std::size_t to) {
        items[RuleItem::Source] = from;
        items[RuleItem::Dendrite] = dendrite;
        items[RuleItem::Neuron] = to;
    };
    if (!bundles.empty() && RuleProgram::CanRunSideBySide(init, update)) {
        for (const Bundle& bundle : bundles) {
            for (std::size_t done = 0, count; done < bundle.size; done += count) {
                count = std::min(bundle.size - done, RuleProgram::mostAtOnce);
                aimAt(bundle.first + done, bundle.leads.source + (bundle.sameSource ? 0 : done),
                      bundle.leads.destination + done);
                if (initAlways) init.RunSideBySide(items, count, bundle.sameSource);
                update.RunSideBySide(items, count, bundle.sameSource);
                follow(bundle.first + done, count);
            }
        }
    } else {
        for (std::size_t i = 0; i < dendrites.size(); ++i) {
            aimAt(i, dendrites[i].source, dendrites[i].destination);
            if (initAlways) init.Run(items);
            update.Run(items);
            follow(i, 1);
            if (migrates && weakListSize > 0) NoteWeakness(static_cast<std::uint16_t>(i));
        }
    }
    SendReports(reports);
}

// Where the destination has won, a chemical above its threshold changes what the dendrite has
// learnt.
void Tract::Reinforce(std::size_t first, std::size_t count, Reports& reports) {
    const std::array settings = {&learning.first, &learning.second};
    const auto acts = [&](const ReinforcementDetails* setting) {
        return setting->enabled && chemicals[setting->chemical] > setting->threshold;
    };
    if (std::ranges::none_of(settings, acts)) return;
    for (std::size_t i = first; i < first + count; ++i) {
        if (destination.lobe->State(dendrites[i].destination, 2) == 0) continue;
        for (std::size_t number = 0; number < settings.size(); ++number) {
            const ReinforcementDetails& setting = *settings[number];
            if (!acts(&setting)) continue;
            float& state = states.At(i, 0);
            const float before = state;
            const float excess = chemicals[setting.chemical] - setting.threshold;
            state = LimitState(before + excess * setting.rate);
            if (reports && state != before) {
                RecordReinforcement((*reports)[number], setting, i, before);
            }
        }
    }
}

void Tract::RecordReinforcement(ReinforcementReport& report, const ReinforcementDetails& setting,
                                std::size_t dendrite, float before) const {
    const auto [from, to] = dendrites[dendrite];
    const float after = states.At(dendrite, 0);
    report.chemical = setting.chemical;
    report.concentration = chemicals[setting.chemical];
    report.threshold = setting.threshold;
    report.rate = setting.rate;
    ++report.changeCount;
    report.changeSum += after - before;

    const ReinforcementReport::Change change{static_cast<std::int32_t>(dendrite), from,   to,
                                             source.lobe->State(from, 2),         before, after};
    const auto end = report.changes.begin() + report.listed;
    const auto place = std::find_if(report.changes.begin(), end, [&](const auto& other) {
        return other.sourceActivity < change.sourceActivity;
    });
    if (place == report.changes.end()) return;
    report.listed = std::min<std::int32_t>(report.listed + 1, report.changes.size());
    std::copy_backward(place, report.changes.begin() + report.listed - 1,
                       report.changes.begin() + report.listed);
    *place = change;
}

void Tract::SendReports(Reports& reports) const {
    if (!reports) return;
    for (std::size_t number = 0; number < reports->size(); ++number) {
        ReinforcementReport& report = (*reports)[number];
        report.tract = id;
        report.setting = static_cast<std::int32_t>(number);
        if (report.changeCount > 0) listener->RecordReward(report);
    }
}

void Tract::Initialise() {
    if (!std::exchange(initialised, true)) InitialiseDendrites(0, dendrites.size());
}

void Tract::InitialiseDendrites(std::size_t first, std::size_t last) {
    RuleContext context;
    context.dendrite = RuleContext::Of(states, RuleItem::Dendrite);
    context.chemicals = chemicals;
    context.learning = tractFlag ? &learning : nullptr;
    const RuleProgram init(initRule, context);
    RuleItems items;
    for (std::size_t i = first; i < last; ++i) {
        items[RuleItem::Source] = dendrites[i].source;
        items[RuleItem::Dendrite] = i;
        items[RuleItem::Neuron] = dendrites[i].destination;
        if (initAlways) {
            states.Clear(i);
        } else {
            init.Run(items);
        }
    }
}

void Tract::Trace() const {
    for (std::size_t i = 0; i < dendrites.size(); ++i) {
        for (int state = 0; state < SVRule::states; ++state)
            DebugPrint("TRACT %s: state %d: %f\n", name.c_str(), state, states.At(i, state));
    }
}

template <class Record>
void Tract::DescribeEnd(Record& r, End& end) {
    r.Others(end.lobe);
    if (r.Reading() && !end.lobe) throw VivarionsArchive::Exception("Null src or dst lobe");
    r.Int(end.first);
    r.Int(end.last);
    r.Int(end.count);
    r.Int(end.stateIndex);
    if constexpr (Record::Reading()) {
        VivarionsArchive::CheckRange(end.first, 0, Lobe::maxNeurons);
        VivarionsArchive::CheckRange(end.last, 0, std::numeric_limits<std::uint16_t>::max());
        VivarionsArchive::CheckRange(end.stateIndex, 0, SVRule::states - 1);
    }
}

// Dendrites go by their places, whatever numbers a damaged archive gives them.
template <class Record>
void Tract::DescribeDendrites(Record& r) {
    auto count = static_cast<std::int32_t>(dendrites.size());
    r.Int(count);
    if constexpr (Record::Reading()) {
        VivarionsArchive::CheckRange(count, 0, maxDendrites);
        dendrites.resize(count);
        states = StateTable(count);
    }
    const auto describePlace = [&](std::uint16_t& place, const End& end) {
        std::int32_t stored = place;
        r.Int(stored);
        place = static_cast<std::uint16_t>(std::clamp(stored, 0, end.lobe->GetNeuronCount() - 1));
    };
    for (std::int32_t i = 0; i < count; ++i) {
        for (int state = 0; state < SVRule::states; ++state)
            r.Float(states.At(i, state));
        std::int32_t id = i;
        r.Int(id);
        describePlace(dendrites[i].source, source);
        describePlace(dendrites[i].destination, destination);
    }
    if constexpr (Record::Reading())
        states.DropNonsense(r.Archive().GetExportMode() != VivarionsArchive::ExportMode::Off);
}

template <class Record>
void Tract::DescribeWeakList(Record& r) {
    auto count = static_cast<std::int32_t>(weakList.size());
    r.Int(count);
    if constexpr (Record::Reading()) {
        VivarionsArchive::CheckRange(count, 0, dendrites.size());
        for (; count > 0; --count) {
            const std::int32_t id = r.Archive().ReadInt();
            if (id >= 0 && std::cmp_less(id, dendrites.size())) weakList.push_back(id);
        }
    } else {
        for (std::uint16_t id : weakList)
            r.Int(id);
    }
}

template <class Record>
void Tract::Describe(Record& r) {
    DescribeComponent(r);
    r.Text(name);
    DescribeEnd(r, source);
    DescribeEnd(r, destination);
    DescribeDendrites(r);
    DescribeWeakList(r);
    r.Int(migrates);
    r.Int(randomCount);
    r.Value(initRule);
    r.Value(updateRule);
    for (ReinforcementDetails* details : {&learning.first, &learning.second}) {
        r.Int(details->enabled);
        r.Float(details->threshold);
        r.Float(details->rate);
        r.Byte(details->chemical);
    }
    if constexpr (Record::Reading()) FindBundles();
}
PERSISTENT_RECORD(Tract)
