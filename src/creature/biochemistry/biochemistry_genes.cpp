/*
 * Builds the chemistry from genes, when life begins and again at later stages. Each reader rewinds
 * the genome and goes through the genes of its own kind, adding to or overwriting what earlier
 * stages left. The analysis of fairness comes last, since it needs the finished organs and
 * neuroemitters.
 */
#include <algorithm>

#include "creature/biochemistry/biochemistry.h"
#include "heredity/genome.h"

void Biochemistry::ReadFromGenome(Genome& genome) {
    ReadNeuroemitters(genome);
    ReadHalfLives(genome);
    ReadInitialLevels(genome);
    ReadOrgans(genome);
    MetabolicFairness::Analyse(*this);
}

void Biochemistry::ReadNeuroemitters(Genome& genome) {
    genome.Rewind();
    while (neuroemitters.size() < maxNeuroemitters && genome.SeekGene(Genes::neuroEmitter)) {
        Neuroemitter read;
        for (float*& input : read.inputs) {
            const std::uint8_t lobe = genome.ReadByte();
            const std::uint8_t neuron = genome.ReadByte();
            // Lobes count from 1 in the gene, so byte 1 is tissue 0; 0 and 255 stand for no
            // neuron.
            input = lobe == 0 || lobe == 255 ? creature->GetSpareLocus()
                                             : GetNeuronAddress(lobe - 1, neuron);
        }
        read.rate = genome.ReadByte() / 255.0f;
        for (Neuroemitter::Output& output : read.outputs) {
            output.chemical = genome.ReadByte();
            output.amount = genome.ReadByte() / 255.0f;
        }
        // A later gene for the same neurons replaces the earlier one.
        const auto known =
            std::find_if(neuroemitters.begin(), neuroemitters.end(),
                         [&](const Neuroemitter& other) { return other.inputs == read.inputs; });
        if (known == neuroemitters.end()) {
            neuroemitters.push_back(read);
        } else {
            // The clock goes on from where it was, so that a replacement doesn't start its
            // interval anew.
            read.clock = known->clock;
            *known = read;
        }
    }
}

void Biochemistry::ReadHalfLives(Genome& genome) {
    genome.Rewind();
    while (genome.SeekGene(Genes::halfLives)) {
        for (float& decay : decays) {
            const std::uint8_t halfLife = genome.ReadByte();
            // The byte is spread over exponents up to 32: 51 gives 6.4, and 255 gives 32. With 0
            // nothing is left after one update. Each gene sets all chemicals, so the last one
            // counts.
            decay = halfLife == 0 ? 0 : GetDecay(halfLife / 255.0f * 32);
        }
    }
}

void Biochemistry::ReadInitialLevels(Genome& genome) {
    const CreatureMonitor::SourceScope scope(monitor, {ChemicalChangeSource::genome});
    genome.Rewind();
    while (genome.SeekGene(Genes::initialConcentration)) {
        const std::uint8_t chemical = genome.ReadByte();
        SetLevel(chemical, genome.ReadByte() / 255.0f);
    }
}

// The body has the genes before the first organ gene. Organs are made at the beginning of life and
// get more genes at its later stages. Copies of organ genes, which have a higher generation, stand
// behind all originals.
void Biochemistry::ReadOrgans(Genome& genome) {
    const bool begins = genome.lifeStage == 0 || organs.empty();
    if (begins && organs.size() < maxOrgans) AddOrgan(std::make_unique<Organ>());
    // At the beginning this is the body just added; later it is the first organ again, and the
    // genes go to the existing organs in the order in which these were made.
    std::size_t next = begins ? organs.size() - 1 : 0;
    genome.Rewind();
    organs[next++]->ReadGenes(genome);

    bool found = true;
    // One pass for each generation, until one finds no gene. With generations 0, 1, 0 the first
    // and third gene come first, then the second, and the third pass ends it.
    for (int generation = 0; found; ++generation) {
        found = false;
        genome.Rewind();
        while (organs.size() < maxOrgans && genome.SeekGene(Genes::organ)) {
            if (genome.GetGeneration() != generation) continue;
            found = true;
            if (genome.lifeStage == 0) AddOrgan(std::make_unique<Organ>(genome));
            if (next < organs.size()) organs[next++]->ReadGenes(genome);
        }
    }
}

void Biochemistry::AddOrgan(std::unique_ptr<Organ> organ) {
    // The number is the index that the organ is about to get, so it has to be set before the organ
    // is added.
    organ->SetOwner(*this, static_cast<std::int32_t>(organs.size()));
    organs.push_back(std::move(organ));
}
