#include <gtest/gtest.h>

#include "creature/genome_files.h"
#include "foundation/random.h"
#include "script/plain_catalogue.h"
#include "support/full_disk.h"
#include "support/game_folder.h"
#include "support/places.h"
#include "support/temporary_folder.h"

namespace {

using namespace std::string_literals;

class GenomeTest : public testing::Test {
protected:
    Genome Load(const std::string& file, std::int32_t sex = 1, std::uint8_t stage = 0,
                std::int32_t variant = 0) {
        folder.Write("a.gen", file);
        return {folder.Path("a.gen"), sex, stage, variant, "a"};
    }
    // The first data byte of each gene that is found.
    static std::string Seek(Genome& genome, GeneKind kind) {
        std::string found;
        genome.Rewind();
        while (genome.SeekGene(kind))
            found += static_cast<char>(genome.ReadByte());
        return found;
    }

    TemporaryFolder folder;
    PlainCatalogue catalogue{
        "TAG \"genome_error\" \"no genome %s\" \"\" \"can't write %s\" \"%s: %s\" \"no neuron\"\n"
        "TAG \"genome_old_dna\" \"old genome %s\"\n"
        "TAG \"genome_too_long_gene\" \"%d of %d\"\n"};
};

TEST_F(GenomeTest, ShowsWhatFitsTheCreature) {
    const struct {
        GeneText gene;
        std::int32_t sex;
        std::uint8_t stage;
        std::int32_t variant;
        bool isShown;
    } rows[] = {
        {{Genes::tract}, 1, 0, 0, true},
        {{{4, 5}}, 1, 0, 0, true},  // both numbers wrap around
        {{Genes::lobe}, 1, 0, 0, false},
        {{Genes::tract, "", 0, 7}, 1, 7, 0, true},
        {{Genes::tract, "", 0, 8}, 1, 1, 0, true},
        {{Genes::tract, "", 0, 255}, 1, 3, 0, true},
        {{Genes::tract, "", 0, 3}, 1, 0, 0, false},
        {{Genes::tract, "", 0, 0, GeneHeader::dormant}, 1, 0, 0, false},
        {{Genes::tract, "", 0, 0, GeneHeader::maleOnly}, 1, 0, 0, true},
        {{Genes::tract, "", 0, 0, GeneHeader::maleOnly}, 2, 0, 0, false},
        {{Genes::tract, "", 0, 0, GeneHeader::femaleOnly}, 2, 0, 0, true},
        {{Genes::tract, "", 0, 0, GeneHeader::maleOnly | GeneHeader::femaleOnly}, 2, 0, 0, true},
        {{Genes::tract, "", 0, 0, GeneHeader::maleOnly | GeneHeader::femaleOnly}, 0, 0, 0, false},
        {{Genes::tract, "", 0, 0, 0, 0, 9}, 1, 0, 5, true},
        {{Genes::tract, "", 0, 0, 0, 0, 10}, 1, 0, 1, true},
        {{Genes::tract, "", 0, 0, 0, 0, 2}, 1, 0, 1, false},
    };
    for (const auto& row : rows) {
        const std::string gene = row.gene;
        Genome genome = Load("dna3" + gene + "gend", row.sex, row.stage, row.variant);
        EXPECT_EQ(genome.SeekGene(Genes::tract), row.isShown) << testing::PrintToString(gene);
    }
}

TEST_F(GenomeTest, StopsBeforeTheNextGroup) {
    const auto gene = [](GeneKind kind, const char* data) {
        return std::string(GeneText{kind, data, 0, 0});
    };
    Genome genome = Load(
        "dna3" + gene(Genes::receptor, "a") + gene(Genes::pose, "-") + gene(Genes::receptor, "b") +
        std::string(GeneText{Genes::organ, "o", 0, 3}) + gene(Genes::receptor, "c") + "gend");
    EXPECT_EQ(Seek(genome, Genes::receptor), "abc");
    EXPECT_EQ(Seek(genome, Genes::organ), "o") << "organs are there at every stage";
    genome.Rewind();
    std::string found;
    while (genome.SeekGeneBefore(Genes::receptor, {Genes::reaction, Genes::organ}))
        found += static_cast<char>(genome.ReadByte());
    EXPECT_EQ(found, "ab");
    EXPECT_TRUE(genome.SeekGene(Genes::organ)) << "the place is kept";
}

// A stranger's file may end anywhere and say anything.
TEST_F(GenomeTest, ReadsNothingBehindTheEnd) {
    const std::string gene = GeneText{Genes::lobe, "x"};
    const struct {
        std::string file;
        std::string found;
    } rows[] = {
        {"dna3", ""},
        {"dna3gend", ""},
        {"dna3" + gene, "x"},
        {"dna3" + gene + "gend" + gene, "x"},
        {"dna3" + gene + "gene\0\0\0gend"s + gene, "x"},
        {"dna3" + std::string(GeneText{Genes::lobe}) + "gend" + gene, std::string(1, '\0')},
        {"dna3gene" + std::string(7, '\0') + "gend", ""},
        {"dna3junk" + gene + "gend", "x"},
    };
    for (const auto& row : rows) {
        Genome genome = Load(row.file);
        EXPECT_EQ(Seek(genome, Genes::lobe), row.found) << testing::PrintToString(row.file);
        EXPECT_EQ(genome.ReadByte(), 0);
        genome.SetParents("mother", "father");
        genome.ForgetParents();
        genome.Write(folder.Path("b.gen"));
        EXPECT_TRUE(folder.Read("b.gen").starts_with(row.file)) << "there is no room for parents";
    }
}

TEST_F(GenomeTest, SaysWhatIsWrongWithAFile) {
    const auto message = [](const auto& action) -> std::string {
        try {
            action();
        } catch (const Genome::GenomeException& exception) {
            return exception.what();
        }
        return {};
    };
    const std::string missing = folder.Path("none.gen");
    EXPECT_EQ(message([&] { Genome(missing, 1, 0, 0, ""); }),
              "Genome::Genome\n\nno genome " + missing);
    EXPECT_EQ(message([&] { Load("dna2gend"); }),
              "Genome::Genome\n\nold genome " + folder.Path("a.gen"));
    const Genome genome = Load("dna3" + GenusGene(1) + "gend, and what somebody has added");
    genome.Write(folder.Path("b.gen"));
    EXPECT_EQ(folder.Read("b.gen"), folder.Read("a.gen"));
    const std::string homeless = folder.Path("none/b.gen");
    EXPECT_EQ(message([&] { genome.Write(homeless); }), "Genome::Write\n\ncan't write " + homeless);
    {
        const FullDisk disk;
        EXPECT_NE(message([&] { genome.Write(folder.Path("b.gen")); }), "");
    }
    EXPECT_FALSE(folder.Has("b.gen")) << "half a genome is worse than none";
    EXPECT_STREQ(GenomeInitFailedException(4, "decn").what(),
                 "GenomeInitFailedException\n\nno neuron: decn");
}

// Each draw of chance has its place: whoever changes that changes every birth after it.
TEST_F(GenomeTest, CrossesTheSameWayAlways) {
    constexpr std::uint8_t loose = GeneHeader::duplicable | GeneHeader::deletable;
    const auto parent = [this](char letter, std::uint8_t flags) {
        std::string genes;
        for (int id = 0; id < 200; ++id) {
            genes += GeneText{Genes::pose,
                              {letter, static_cast<char>(id)},
                              static_cast<std::uint8_t>(id),
                              0,
                              flags};
        }
        return Load("dna3" + genes + "gend");
    };
    const struct {
        std::uint32_t seed;
        const char* story;  // whose genes the child has from where on
        int count;
        std::uint32_t stateAfter;
        std::uint8_t flags = loose;
    } rows[] = {
        {1, "f0 m43 f117 m160 ", 200, 2388811721},
        {47, "f0 m59 f133 m197 ", 201, 1792673706},   // one twice
        {158, "f0 m66 f138 m188 ", 199, 3800054701},  // one lost
        {47, "f0 m59 f133 m197 ", 200, 1792673706, GeneHeader::deletable},
        {158, "f0 m65 f137 m187 ", 200, 3800054701, GeneHeader::duplicable},
    };
    for (const auto& row : rows) {
        RandomGenerator::Seed(row.seed);
        Genome child = Genome::Cross(parent('m', row.flags), parent('f', row.flags), {}, {});
        std::string story;
        char from = 0;
        int count = 0;
        for (; child.SeekGene(Genes::pose); ++count) {
            const char letter = static_cast<char>(child.ReadByte());
            if (letter != std::exchange(from, letter))
                story += letter + std::to_string(child.ReadByte()) + " ";
        }
        EXPECT_EQ(story, row.story);
        EXPECT_EQ(count, row.count);
        EXPECT_EQ(child.crossoverPoints, 3);
        EXPECT_EQ(RandomGenerator::GetState(), row.stateAfter);
    }
}

// Chemicals turn into their neighbours, other bytes flip bits, and the variant stays.
TEST_F(GenomeTest, MutatesTheSameWayAlways) {
    const std::string data = "\x01\x64\x01\x65\x01\x66\x01\xFE\x80xyz";
    const GeneText gene{Genes::reaction, data, 7, 3, GeneHeader::isMutable, 200};
    const Genome parent = Load("dna3" + std::string(gene) + "gend");
    const struct {
        std::uint32_t seed;
        std::string bytes;  // from the stage of life on
        int mutations;
    } rows[] = {
        {2, "\x02\x01\xC8\0\0\x64\x01\x65\x01\x6A\x01\xFF\x80xyz"s, 4},
        {4, "\x03\x01\xC8\0\0\x61\x01\x65\x01\x66\x01\xFE\x80xy{"s, 3},
        {5, "\x03\x01\xC8\0\x01\x64\x01\x65\0\x63\0\xFE\x80xRz"s, 4},
    };
    for (const auto& row : rows) {
        RandomGenerator::Seed(row.seed);
        const Genome child = Genome::Cross(parent, parent, {1, 0.3f}, {1, 0.3f});
        child.Write(folder.Path("child.gen"));
        EXPECT_EQ(folder.Read("child.gen").substr(12), row.bytes + "gend") << row.seed;
        EXPECT_EQ(child.pointMutations, row.mutations);
    }
}

// Here each byte changes that may.
TEST_F(GenomeTest, KeepsWhatThePlayerExemptsFromMutation) {
    const GameFolder game;
    const struct {
        const char* setting;
        GeneKind kind;
        std::string changes;
    } rows[] = {
        {"PreventCrossSpeciesAppearanceMutations", Genes::appearance, "xx.x"},
        {"PreventGorf", Genes::lobe, "....xxxxxxxxxxxx.x"},
        {"PreventGorf", Genes::tract, "xx....xxxxxx....x"},
    };
    for (const auto& row : rows) {
        Configurator::User().Set(row.setting, "1");
        const std::string data(row.changes.size(), '.');
        const GeneText gene{row.kind, data, 0, 0, GeneHeader::isMutable, 255};
        const Genome parent = Load("dna3" + std::string(gene) + "gend");
        Genome::Cross(parent, parent, {1, 1}, {1, 1}).Write(folder.Path("child.gen"));
        std::string changes = folder.Read("child.gen").substr(16, data.size());
        for (char& byte : changes)
            if (byte != '.') byte = 'x';
        EXPECT_EQ(changes, row.changes) << row.setting;
    }
}

// A file may have lost its end marker, or got one behind a thousand zeros.
TEST_F(GenomeTest, HasChildrenWhereverItsFileEnds) {
    const std::string genes = GeneText{Genes::lobe, "x"};
    for (const std::string& end : {""s, std::string(1020, '\0') + "gend"}) {
        const Genome parent = Load("dna3" + genes + end);
        Genome::Cross(parent, parent, {}, {}).Write(folder.Path("child.gen"));
        EXPECT_EQ(folder.Read("child.gen"), "dna3" + genes + "gend");
    }
}

// Their genes are all there for children of children.
TEST_F(GenomeTest, CreaturesOfTheStarterGameCanBreed) {
    for (const char* name : {"mirl coral", "mirl violet"}) {
        const std::string path = SourceFolder() + "/content/starter/Genetics/" + name + ".gen";
        const Genome parent(path, 1, 0, 0, name);
        Genome child = Genome::Cross(parent, parent, {1, 1}, {1, 1});
        for (const GeneKind kind : {Genes::genus, Genes::lobe, Genes::tract, Genes::receptor,
                                    Genes::stimulus, Genes::instinct, Genes::pose}) {
            child.Rewind();
            EXPECT_TRUE(child.SeekGene(kind)) << name;
        }
        child.Write(folder.Path("child.gen"));
        EXPECT_EQ(folder.Read("child.gen").size(), std::filesystem::file_size(path));
    }
}

}  // namespace
