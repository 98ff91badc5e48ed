/*
 * Lets tests run the engine's chemistry without the rest of a creature, and makes genes to feed
 * it. LivingChemistry connects a Biochemistry to a LoneCreature, turns lists of genes into a
 * genome for it, and passes loci and chemistry through an archive. RandomGenes draws from a seeded
 * generator whose sequence the standard fixes, so a seed and the same calls give the same genes
 * everywhere.
 */
#pragma once

#include <cstdint>
#include <memory>
#include <random>
#include <sstream>
#include <string>
#include <vector>

#include "creature/biochemistry/biochemistry.h"
#include "creature/genes.h"
#include "creature/lone_creature.h"
#include "foundation/archive.h"

// A chemistry in a creature that has nothing else.
class LivingChemistry {
public:
    explicit LivingChemistry(const std::vector<NumberGene>& genes = {}) {
        // The connection comes before the genes. An empty list reads no genome at all, which
        // leaves a blank chemistry for Load.
        chemistry->SetInterfaces(creature.agent, creature);
        if (!genes.empty()) ReadGenes(genes);
    }
    // Calling it again with a later stage adds to the organs that exist instead of starting over.
    void ReadGenes(const std::vector<NumberGene>& genes, std::int32_t stage = 0) {
        Genome genome = MakeGenome(genes, stage);
        chemistry->ReadFromGenome(genome);
    }
    void Update(int count = 1) {
        for (; count > 0; --count)
            chemistry->Update();
    }
    // A reference, so tests can set levels too. It doesn't check the number, which must be under
    // 256, and it dangles after Load, which replaces the chemistry.
    float& Level(std::size_t chemical) { return chemistry->levels[chemical]; }

    std::string Save() {
        std::ostringstream stream;
        VivarionsArchive archive(stream, VivarionsArchive::currentVersion);
        // The loci go first and the chemistry second; Load has to read them in this order.
        for (float* locus : creature.loci.GetAll())
            archive.WriteFloatRefTarget(*locus);
        archive.WriteObject(chemistry.get());
        archive.Finish();
        return stream.str();
    }
    // Throws as archives do, and is of no use then.
    void Load(const std::string& saved) {
        std::istringstream stream(saved);
        VivarionsArchive archive(stream);
        try {
            for (float* locus : creature.loci.GetAll())
                archive.ReadFloatRefTarget(*locus);
            chemistry = archive.ReadOwnObject<Biochemistry>();
            // An archive can hold an empty reference here. Throwing the archive's own exception
            // leaves callers with a single type to catch.
            if (!chemistry) throw VivarionsArchive::Exception("There is no chemistry");
            // The loaded object is a new one and has to be connected again.
            chemistry->SetInterfaces(creature.agent, creature);
        } catch (...) {
            // Objects that were created before the failure and have no owner yet would leak.
            for (PersistentObject* object : archive.TakeOwnerlessObjects())
                delete object;
            throw;
        }
    }

    // Declared before the chemistry and so destroyed after it, as the chemistry is connected to
    // this creature.
    LoneCreature creature;
    std::unique_ptr<Biochemistry> chemistry = std::make_unique<Biochemistry>();
};

// Genes that have much to do with each other: few chemicals, few loci.
class RandomGenes {
public:
    explicit RandomGenes(std::uint32_t seed) : generator(seed) {}

    std::vector<NumberGene> Make(int organs, int operationsOfOrgan) {
        std::vector<std::uint8_t> halfLives(256);
        for (std::uint8_t& halfLife : halfLives)
            halfLife = Below(256);
        std::vector<NumberGene> genes{{Genes::halfLives, halfLives}};
        // Chemical 0 means none, so it gets no level. The operations below draw from 0 to 39, so
        // some of them have empty places.
        for (int chemical = 1; chemical < 40; ++chemical) {
            genes.push_back(
                {Genes::initialConcentration, {static_cast<std::uint8_t>(chemical), Below(256)}});
        }
        for (int i = 0; i < 5; ++i) {
            genes.push_back(
                {Genes::neuroEmitter,
                 {Below(4), Below(5), Below(4), Below(5), Below(4), Below(5), Below(256), Below(40),
                  Below(99), Below(40), Below(99), Below(40), Below(99), Below(40), Below(99)}});
        }
        for (int organ = 0; organ < organs; ++organ) {
            // The body is there without a gene, so the first round adds operations to it straight
            // away.
            if (organ > 0) {
                genes.push_back(
                    {Genes::organ, {Below(256), Below(256), Below(256), Below(256), Below(256)}});
            }
            for (int i = 0; i < operationsOfOrgan; ++i)
                genes.push_back(MakeOperation());
        }
        return genes;
    }

private:
    // Braces call them from left to right.
    std::uint8_t Below(std::uint32_t limit) {
        // A limit of 256 still fits, as the remainder is at most 255.
        return static_cast<std::uint8_t>(generator() % limit);
    }

    NumberGene MakeOperation() {
        switch (Below(3)) {
            case 0:
                // The thresholds stay below 128 / 255, about half, so that many receptors and
                // emitters have something to do.
                return {Genes::receptor,
                        {Below(8), Below(4), Below(6), Below(40), Below(128), Below(256),
                         Below(256), Below(4)}};
            case 1:
                return {Genes::emitter,
                        {Below(8), Below(4), Below(6), Below(40), Below(128), Below(8), Below(256),
                         Below(8)}};
            default:
                // Amounts of 0 and 17 to 19 lie outside the valid 1 to 16 and so test how they are
                // brought back into range.
                return {Genes::reaction,
                        {Below(20), Below(40), Below(20), Below(40), Below(20), Below(40),
                         Below(20), Below(40), Below(100)}};
        }
    }

    std::mt19937 generator;
};
