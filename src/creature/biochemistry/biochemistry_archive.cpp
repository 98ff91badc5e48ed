/*
 * Stores the blood in the archive of a saved world and in dump files. One Describe serves both
 * saving and loading, so the order of its calls is the format; only the organs need a version for
 * each direction. Inputs of neuroemitters come back as bare references, which can be checked only
 * when SetInterfaces has supplied the creature whose neurons they should be. A dump is simpler:
 * the decay and level of each chemical in turn, then a trailer, and it is checked as a whole
 * before it changes a chemical.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <istream>
#include <ostream>
#include <string_view>

#include "creature/biochemistry/biochemistry.h"

// The suppressed flags of the outputs aren't stored with the rest.
template <class Record>
void Neuroemitter::Describe(Record& r) {
    r.FiniteFloat(rate);
    r.FiniteFloat(clock);
    for (float*& input : inputs)
        r.Reference(input);
    for (Output& output : outputs) {
        r.Int(output.chemical);
        r.FiniteFloat(output.amount);
    }
}

template <class Record>
void Biochemistry::Describe(Record& r) {
    DescribeFaculty(r);
    for (std::size_t i = 0; i < Chemicals::count; ++i) {
        r.Float(decays[i]);
        r.Float(levels[i]);
    }
    // There is always room for all.
    std::array<Neuroemitter, maxNeuroemitters> places;
    // The archive holds maxNeuroemitters places however few are in use, the rest with default
    // values. The copy relies on there being no more than that, a limit which ReadNeuroemitters
    // keeps.
    std::copy(neuroemitters.begin(), neuroemitters.end(), places.begin());
    for (Neuroemitter& place : places)
        place.Describe(r);
    std::size_t count = neuroemitters.size();
    r.Int(count);
    // Float, unlike the checks below it, leaves the range to this step: ToLevel turns 1.5 into 1
    // and what is not a number into 0. The count is limited too, so that 200 in the archive still
    // takes only the 128 places there are.
    if (Record::Reading()) {
        for (auto* values : {&decays, &levels})
            std::transform(values->begin(), values->end(), values->begin(), ToLevel);
        neuroemitters.assign(places.begin(), places.begin() + std::min(count, maxNeuroemitters));
    }
    DescribeOrgans(r);
}
PERSISTENT_RECORD(Biochemistry)

void Biochemistry::DescribeOrgans(SaveRecord& r) {
    r.Int(organs.size());
    for (const std::unique_ptr<Organ>& organ : organs)
        r.Archive().WriteObject(organ.get());
}

void Biochemistry::DescribeOrgans(LoadRecord& r) {
    // AddOrgan numbers organs by how many there are, so the old ones have to go first for the
    // numbers to start at 0.
    organs.clear();
    for (std::int32_t left = r.Archive().ReadCount(maxOrgans); left > 0; --left) {
        auto organ = r.Archive().ReadOwnObject<Organ>();
        if (!organ) throw VivarionsArchive::Exception("A creature in the archive lacks an organ");
        AddOrgan(std::move(organ));
    }
}

void Biochemistry::SetInterfaces(AgentFacultyInterface& itsAgent,
                                 CreatureFacultyInterface& itsCreature) {
    Faculty::SetInterfaces(itsAgent, itsCreature);
    for (const std::unique_ptr<Organ>& organ : organs)
        organ->ResolveLoci();
    // Has to come after the base call, as it looks up neurons through the creature's interface.
    DropForeignInputs();
}

// Unlike those of organs, the inputs of neuroemitters have no names to look them up by, only their
// stored references. A damaged archive may let those point to anything that was read with it.
void Biochemistry::DropForeignInputs() {
    // Points into the neuroemitters themselves, which therefore must not be added to or removed
    // until the end.
    std::vector<float**> unknown;
    for (Neuroemitter& neuroemitter : neuroemitters) {
        for (float*& input : neuroemitter.inputs) {
            if (input && input != creature->GetSpareLocus()) unknown.push_back(&input);
        }
    }
    // The same range that genes can name: lobe bytes 1 to 254 become tissues 0 to 253. The spare
    // locus in place of a neuron ends the search of a tissue.
    for (int tissue = 0; tissue < 254 && !unknown.empty(); ++tissue) {
        for (int neuron = 0; neuron < 256; ++neuron) {
            const float* address = GetNeuronAddress(tissue, neuron);
            if (address == creature->GetSpareLocus()) break;
            std::erase_if(unknown, [&](float** input) { return *input == address; });
        }
    }
    for (float** input : unknown)
        *input = creature->GetSpareLocus();
}

// ---- The chemicals as a file --------------------------------------------------------------------

namespace {

// The length is given because the text begins with a null character, at which a plain literal
// would end.
constexpr std::string_view trailer("\0END DUMP", 9);

// Written as it lies in memory, so its layout is the file format: with floats of 4 bytes, 256
// chemicals take 2048 bytes, and the trailer 9 more.
struct DumpedChemical {
    float decay;
    float level;
};

}  // namespace

void Biochemistry::WriteDump(std::ostream& stream) const {
    for (std::size_t i = 0; i < Chemicals::count; ++i) {
        const DumpedChemical chemical{decays[i], levels[i]};
        stream.write(reinterpret_cast<const char*>(&chemical), sizeof chemical);
    }
    stream << trailer;
}

bool Biochemistry::ReadDump(std::istream& stream) {
    std::array<DumpedChemical, Chemicals::count> chemicals{};
    char end[trailer.size()];
    stream.read(reinterpret_cast<char*>(chemicals.data()), sizeof chemicals);
    stream.read(end, sizeof end);
    const bool isSound = std::all_of(chemicals.begin(), chemicals.end(), [](const auto& chemical) {
        return std::isfinite(chemical.decay) && std::isfinite(chemical.level);
    });
    // A file that is too short fails the stream, which is tested first because the end may then be
    // unread. The first byte of the trailer isn't compared.
    if (!stream || std::string_view(end + 1, sizeof end - 1) != trailer.substr(1) || !isSound)
        return false;
    const CreatureMonitor::SourceScope scope(monitor, {ChemicalChangeSource::memoryUpload});
    for (std::size_t i = 0; i < Chemicals::count; ++i) {
        decays[i] = ToLevel(chemicals[i].decay);
        SetLevel(static_cast<std::int32_t>(i), chemicals[i].level);
    }
    return true;
}
