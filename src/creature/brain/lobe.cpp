#include "creature/brain/lobe.h"

#include <algorithm>
#include <array>

#include "creature/brain/brain_gene.h"
#include "creature/brain/rule_program.h"
#include "foundation/log.h"
#include "foundation/record.h"
#include "heredity/genome.h"

namespace {

std::array<char, 5> NameOf(std::uint32_t token) {
    std::array<char, 5> name{};
    for (std::size_t i = 0; i < 4; ++i)
        name[i] = static_cast<char>(token >> 8 * i);
    return name;
}

}  // namespace

std::string LobeTokenText(std::uint32_t token) {
    return {NameOf(token).data(), 4};
}

Lobe::Lobe(BrainGene gene) {
    token = gene.ReadToken();
    updateTime = gene.ReadShort();
    x = gene.ReadShort();
    y = gene.ReadShort();
    width = gene.ReadByte();
    height = gene.ReadByte();
    red = gene.ReadByte();
    green = gene.ReadByte();
    blue = gene.ReadByte();
    gene.Skip(1);
    tissue = gene.ReadByte();
    initAlways = gene.ReadByte() & 1;
    gene.Skip(7);
    initRule.ReadGene(gene);
    updateRule.ReadGene(gene);
    if (width * height == 0) throw GenomeInitFailedException(4, LobeTokenText(token));
    if (width * height > maxNeurons) throw GenomeInitFailedException(5, LobeTokenText(token));
    MakeNeurons(width * height);
}

void Lobe::MakeNeurons(std::int32_t count) {
    states = StateTable(count + 1);
    inputs.assign(count, 0.0f);
}

void Lobe::Update() {
    if (updateTime == 0) return;
    RuleContext context;
    context.neuron = RuleContext::Of(states, RuleItem::Neuron);
    context.spare = RuleContext::Of(states, RuleItem::Spare);
    context.inputs = inputs.data();
    context.chemicals = chemicals;
    const RuleProgram update(updateRule, context);

    const std::size_t nobody = inputs.size();
    states.Clear(nobody);
    RuleItems items;
    items[RuleItem::Spare] = nobody;
    if (!initAlways && update.CanRunSideBySide()) {
        for (std::size_t done = 0, count; done < inputs.size(); done += count) {
            count = std::min(inputs.size() - done, RuleProgram::mostAtOnce);
            items[RuleItem::Source] = items[RuleItem::Neuron] = done;
            update.RunSideBySide(items, count, false);
        }
        RuleContext::scratch[0] = inputs.back();
    } else {
        const RuleProgram init(initRule, context);
        for (std::size_t i = 0; i < inputs.size(); ++i) {
            RuleContext::scratch[0] = inputs[i];
            items[RuleItem::Source] = items[RuleItem::Neuron] = i;
            bool won = initAlways && init.Run(items);
            won |= update.Run(items);
            if (won) items[RuleItem::Spare] = i;
        }
    }
    std::ranges::fill(inputs, 0.0f);
    const std::size_t spare = items[RuleItem::Spare];
    winner = spare == nobody ? 0 : static_cast<std::int32_t>(spare);
}

void Lobe::Initialise() {
    if (std::exchange(initialised, true)) return;
    RuleContext context;
    context.neuron = RuleContext::Of(states, RuleItem::Neuron);
    context.chemicals = chemicals;
    const RuleProgram init(initRule, context);
    RuleItems items;
    for (std::size_t i = 0; i < inputs.size(); ++i) {
        items[RuleItem::Source] = items[RuleItem::Neuron] = i;
        if (initAlways) {
            states.Clear(i);
        } else {
            init.Run(items);
        }
    }
}

void Lobe::Trace() const {
    for (std::size_t i = 0; i < inputs.size(); ++i)
        DebugPrint("LOBE %s: state %d: %f\n", NameOf(token).data(), 0, states.At(i, 0));
}

// Neurons go by their places, whatever numbers a damaged archive gives them.
template <class Record>
void Lobe::DescribeNeurons(Record& r) {
    std::int32_t count = GetNeuronCount();
    r.Int(count);
    if constexpr (Record::Reading()) {
        VivarionsArchive::CheckRange(count, 1, maxNeurons);
        MakeNeurons(count);
    }
    for (std::int32_t neuron = 0; neuron < count; ++neuron) {
        std::int32_t number = neuron;
        r.Int(number);
        for (int state = 0; state < SVRule::states; ++state)
            r.Float(states.At(neuron, state));
    }
    if constexpr (Record::Reading())
        states.DropNonsense(r.Archive().GetExportMode() != VivarionsArchive::ExportMode::Off);
    r.Archive().AddFloatRefTargets(
        {states.GetColumn(0), count, SVRule::states, std::ptrdiff_t(states.GetStride())});
}

template <class Record>
void Lobe::Describe(Record& r) {
    std::array<char, 5> name = NameOf(token);
    DescribeComponent(r);
    r.Int(winner);
    r.Int(token);
    r.Int(tissue);
    DescribeNeurons(r);
    r.Int(x);
    r.Int(y);
    r.Int(width);
    r.Int(height);
    r.Int(red);
    r.Int(green);
    r.Int(blue);
    if constexpr (Record::Reading()) {
        VivarionsArchive::CheckRange(std::int64_t{width} * height, inputs.size(), inputs.size());
        if (!HasNeuron(winner)) winner = 0;
    }
    for (char& character : name)
        r.Byte(character);
    for (float& input : inputs)
        r.Float(input);
}
PERSISTENT_RECORD(Lobe)
