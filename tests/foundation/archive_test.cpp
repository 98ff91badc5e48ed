#include "foundation/archive.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <random>
#include <set>
#include <sstream>

#include "foundation/record.h"

namespace {

// A saved class with a reference to its own kind, a field of newer worlds and a float that others
// point to.
class Node : public PersistentObject {
public:
    Node() { all.insert(this); }
    ~Node() override { all.erase(this); }
    PERSISTENT_MEMBERS(Node)
    bool IsExportable() const override { return exportable; }

    int number = 0;
    std::string name;
    int flags = 7;
    Node* next = nullptr;
    float level = 0;
    bool exportable = true;
    static inline std::set<Node*> all;
};

template <class Record>
void Node::Describe(Record& r) {
    r.Int(number);
    r.Text(name);
    r.Since(ArchiveVersion::CameraSizes).Int(flags);
    r.Object(next);
    r.Float(level);
}
PERSISTENT_RECORD(Node)

class Stone : public PersistentObject {
public:
    PERSISTENT_MEMBERS(Stone)
};
template <class Record>
void Stone::Describe(Record&) {}
PERSISTENT_RECORD(Stone)

std::string Header() {
    return "Vivarions Quintarix Engine - Archived information file. zLib 1.13 compressed.\x1A\x04";
}

std::string Inflate(const std::string& archive) {
    std::string plain(1 << 20, '\0');
    uLongf size = plain.size();
    EXPECT_EQ(Z_OK,
              uncompress(reinterpret_cast<Bytef*>(plain.data()), &size,
                         reinterpret_cast<const Bytef*>(archive.data()) + 79, archive.size() - 79));
    plain.resize(size);
    return plain;
}

std::string Deflate(const std::string& plain) {
    std::string packed(compressBound(plain.size()), '\0');
    uLongf size = packed.size();
    compress(reinterpret_cast<Bytef*>(packed.data()), &size,
             reinterpret_cast<const Bytef*>(plain.data()), plain.size());
    packed.resize(size);
    return Header() + packed;
}

std::string Int(std::int32_t value) {
    return std::string(reinterpret_cast<const char*>(&value), sizeof value);
}

template <class Action>
std::string ErrorOf(Action action) {
    try {
        action();
    } catch (const VivarionsArchive::Exception& error) {
        return error.what();
    }
    return "";
}

// Nobody receives the objects of a failed read, so they are cleared away here.
std::string ReadError(const std::string& bytes) {
    const std::set<Node*> before = Node::all;
    const std::string error = ErrorOf([&] {
        std::istringstream stream(bytes);
        VivarionsArchive archive(stream);
        archive.ReadObject();
    });
    for (Node* node : std::set<Node*>(Node::all)) {
        if (!before.count(node)) delete node;
    }
    return error;
}

TEST(Archive, PacksForEveryReaderAtEveryLevel) {
    std::minstd_rand random(1);
    std::string text(300'000, 'a');
    for (std::size_t i = 0; i < text.size() / 2; ++i)
        text[i] = static_cast<char>(random() >> 8);
    for (int level = 0; level <= 9; ++level) {
        VivarionsArchive::SetCompressionLevel(level);
        std::ostringstream out;
        VivarionsArchive archive(out, 66);
        archive.WriteString(text);
        archive.Finish();
        EXPECT_TRUE(Inflate(out.str()) == Int(66) + Int(300'000) + text) << level;
        std::istringstream in(out.str());
        EXPECT_TRUE(VivarionsArchive(in).ReadString() == text) << level;
    }
    VivarionsArchive::SetCompressionLevel(6);
}

TEST(Archive, HoldsTheSpecifiedBytes) {
    Node node;
    node.number = 5;
    node.name = "ab";
    node.next = &node;
    std::ostringstream stream;
    {
        VivarionsArchive archive(stream, 66);
        archive.WriteObject(&node);
        archive.WriteObject(nullptr);
        archive.Finish();
    }
    EXPECT_EQ(Header(), stream.str().substr(0, 79));
    EXPECT_EQ(Int(66) + Int(0) + Int(0) + Int(4) + "Node" + Int(4) + "OBST" + Int(5) + Int(2) +
                  "ab" + Int(7) + Int(0) + Int(0) + Int(4) + "OBEN" + Int(-2),
              Inflate(stream.str()));
}

TEST(Archive, ReadsObjectsAndOlderVersions) {
    for (const int version : {0, 66}) {
        Node first;
        Node second;
        first.next = &second;
        second.next = &first;
        second.flags = 9;
        second.name = std::string(250000, 'x');
        std::ostringstream out;
        {
            VivarionsArchive archive(out, version);
            archive.WriteObject(&first);
        }
        std::istringstream in(out.str());
        VivarionsArchive archive(in);
        EXPECT_EQ(ArchiveVersion{version == 0 ? 39 : 66}, archive.GetVersion());
        const std::unique_ptr<Node> read(archive.ReadObject<Node>());
        const std::unique_ptr<Node> other(read->next);
        EXPECT_EQ(read.get(), other->next);
        EXPECT_EQ(second.name, other->name);
        EXPECT_EQ(version == 0 ? 7 : 9, other->flags);
    }
}

TEST(Archive, CutsAnExportOutOfTheWorld) {
    Node root;
    Node other;
    root.next = &other;
    other.next = &root;
    for (const auto mode :
         {VivarionsArchive::ExportMode::CutOut, VivarionsArchive::ExportMode::KeepOthers}) {
        std::ostringstream out;
        {
            VivarionsArchive archive(out, 66);
            archive.SetExportMode(mode);
            archive.WriteObject(&root);
            archive.WriteObject(&root);
        }
        static Node* live;
        live = &other;
        VivarionsArchive::SetLiveObjectTest(
            [](const PersistentObject* object) { return object == live; });
        std::istringstream in(out.str());
        VivarionsArchive archive(in);
        archive.SetExportMode(mode);
        const std::unique_ptr<Node> read(archive.ReadObject<Node>());
        EXPECT_EQ(mode == VivarionsArchive::ExportMode::KeepOthers ? &other : nullptr, read->next);
        EXPECT_EQ(read.get(), archive.ReadObject());
        VivarionsArchive::SetLiveObjectTest(nullptr);
    }
}

TEST(Archive, KeepsPointersToFloats) {
    float levels[2] = {0.5f, 2};
    std::ostringstream out;
    {
        VivarionsArchive archive(out, 66);
        archive.WriteFloatRefTarget(levels[0]);
        archive.WriteFloatRefTarget(levels[1]);
        archive.WriteFloatRef(&levels[1]);
        archive.WriteFloatRef(nullptr);
        EXPECT_NE("", ErrorOf([&] { archive.WriteFloatRefTarget(levels[0]); }));
        const float stranger = 0;
        EXPECT_NE("", ErrorOf([&] { archive.WriteFloatRef(&stranger); }));
    }
    std::istringstream in(out.str());
    VivarionsArchive archive(in);
    float read[2];
    archive.ReadFloatRefTarget(read[0]);
    archive.ReadFloatRefTarget(read[1]);
    EXPECT_EQ(&read[1], archive.ReadFloatRef());
    EXPECT_EQ(2, read[1]);
    EXPECT_EQ(nullptr, archive.ReadFloatRef());
    EXPECT_NE("", ErrorOf([&] { archive.ReadFloatRef(); }));  // the repeated target's bits
}

// Two columns of three floats, of which each has one more behind it that isn't in the archive.
TEST(Archive, KeepsPointersIntoTables) {
    constexpr int stride = 4;
    float written[9] = {};
    std::ostringstream out;
    {
        VivarionsArchive archive(out, 66);
        archive.WriteFloatRefTarget(written[8]);
        archive.AddFloatRefTargets({written, 3, 2, stride});
        for (const int place : {0, 2, 4, 6, 8})
            archive.WriteFloatRef(&written[place]);
        for (const int stranger : {3, 7})
            EXPECT_NE("", ErrorOf([&] { archive.WriteFloatRef(&written[stranger]); }));
        EXPECT_NE("", ErrorOf([&] { archive.AddFloatRefTargets({written + 6, 1}); }));
    }
    float read[9];
    std::istringstream in(out.str());
    VivarionsArchive archive(in);
    archive.ReadFloatRefTarget(read[8]);
    archive.AddFloatRefTargets({read, 3, 2, stride});
    for (const int place : {0, 2, 4, 6, 8})
        EXPECT_EQ(&read[place], archive.ReadFloatRef());
}

TEST(Archive, RefusesDamage) {
    Node node;
    node.name = "a name that compresses to something";
    std::ostringstream out;
    {
        VivarionsArchive archive(out, 66);
        archive.WriteObject(&node);
    }
    const std::string good = out.str();
    std::string wrongHeader = good;
    wrongHeader[78] = 5;
    const std::string object = Int(66) + Int(0) + Int(0) + Int(4) + "Node";
    const std::string body = Int(4) + "OBST" + Int(1) + Int(0) + Int(0) + Int(-2) + Int(0);
    const struct {
        std::string bytes;
        const char* error;
    } cases[] = {
        {"", "CRA0002"},
        {wrongHeader, "CRA0002"},
        {good.substr(0, good.size() / 2 + 40), "CRA0006"},
        {good.substr(0, 90) + "garbage that is no deflate stream", "CRA000"},
        {Deflate(Int(VivarionsArchive::currentVersion + 1)), "newer"},
        {Deflate(object + Int(4) + "OBSX"), "CRA0007"},
        {Deflate(object + body + Int(4) + "OBEX"),
         "CRA0008: object end marker mismatch (class 'Node', got 'OBEX')"},
        {Deflate(object + Int(4) + "OBST" + Int(1) + Int(-1)), "CRA0009"},
        {Deflate(object + Int(4) + "OBST" + Int(1) + Int(2000000000)), "CRA0006"},
        {Deflate(Int(66) + Int(0) + Int(0) + Int(5) + "Ghost"), "Unknown class 'Ghost'"},
        {Deflate(Int(66) + Int(-3) + Int(1) + Int(1)), "another process"},
    };
    for (const auto& c : cases) {
        EXPECT_NE(std::string::npos, ReadError(c.bytes).find(c.error))
            << c.error << ": " << ReadError(c.bytes);
    }
    // Every changed byte is an error or another object, every cut but in the checksum an error,
    // and none a crash.
    for (std::size_t i = 0; i < good.size(); ++i) {
        std::string changed = good;
        changed[i] = static_cast<char>(changed[i] ^ 0x55);
        ReadError(changed);
        if (i + 5 < good.size()) {
            EXPECT_NE("", ReadError(good.substr(0, i)));
        }
    }
}

TEST(Archive, RefusesAnObjectOfAnotherClass) {
    Stone stone;
    std::ostringstream out;
    {
        VivarionsArchive archive(out, 66);
        archive.WriteObject(&stone);
        archive.WriteObject(&stone);
    }
    std::istringstream in(out.str());
    VivarionsArchive archive(in);
    const std::unique_ptr<PersistentObject> read(archive.ReadObject());
    EXPECT_NE("", ErrorOf([&] { archive.ReadObject<Node>(); }));
}

// A node has a stone for its next one: both are left for whoever clears up.
TEST(Archive, HandsOverWhatAFailedReadHasMade) {
    const std::string start = Int(4) + "OBST";
    std::istringstream in(Deflate(Int(66) + Int(0) + Int(0) + Int(4) + "Node" + start + Int(1) +
                                  Int(0) + Int(0) + Int(1) + Int(1) + Int(5) + "Stone" + start +
                                  Int(4) + "OBEN"));
    VivarionsArchive archive(in);
    EXPECT_EQ("Unexpected object of class 'Stone' in the archive",
              ErrorOf([&] { archive.ReadObject<Node>(); }));
    const auto left = archive.TakeOwnerlessObjects();
    EXPECT_EQ(2u, left.size());
    for (PersistentObject* object : left)
        delete object;
}

TEST(Archive, ReportsAFullDisk) {
    std::ostringstream out;
    VivarionsArchive archive(out, 66);
    archive.WriteInt(1);
    out.setstate(std::ios::badbit);
    EXPECT_EQ("CRA0015: failed to write compressed archive", ErrorOf([&] { archive.Finish(); }));
}

}  // namespace
