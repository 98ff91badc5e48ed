// What leaves one running game and arrives in another.

#include <gtest/gtest.h>

#include "pray/pray_file.h"
#include "support/game_with_room.h"

namespace {

// Moves the only file of a folder.
void SendFile(const RunningGame& from, const RunningGame& to, const std::string& folder) {
    for (const auto& file : std::filesystem::directory_iterator(from.Path(folder)))
        std::filesystem::rename(file.path(),
                                to.Path(folder) + "/" + file.path().filename().string());
}

std::string Unpack(const std::string& file) {
    const std::vector<PrayChunk> chunks = ScanPrayFile(file).value();
    std::string content;
    for (const PrayChunk& chunk : chunks)
        content += chunk.type + chunk.name + ReadPrayChunk(file, chunk.offset, chunk.name);
    return content;
}

}  // namespace

TEST(Travel, ACreatureIsTheSameToTheByteOfItsBrain) {
    GameWithRoom home, abroad;
    home.Ask(
        "gene load pntr 1 \"mirl coral\" setv va00 1 "
        "loop gene cros pntr 1 pntr 1 pntr 1 20 20 20 20 addv va00 1 untl va00 eq 10 "
        "new: crea 4 pntr 1 1 1 attr 192 born mvft 300 400");
    while (std::stoi(home.Ask("outv etik")) < 9) {
    }
    const std::string dump =
        "brn: dmpb brn: dmpl 0 brn: dmpl 1 brn: dmpl 2 brn: dmpt 0 brn: dmpt 1 ";
    const std::string come = "pray refr setv va00 pray impo pray fore \"EXPC\" \"\" 1 0 ";
    const std::string go = "setv va01 pray expo \"\" outv va01 ";
    const std::string left = home.Ask("rtar 4 0 0 outs gtos 0 " + dump + go);
    EXPECT_EQ(left.substr(0, 4), "010-");
    EXPECT_GT(left.size(), 10000u);
    SendFile(home, abroad, "My Vivarions");
    const std::string there = abroad.Ask(come + "outs gtos 0 " + dump + go);
    EXPECT_TRUE(there == left) << there.size() << " " << left.size();
    SendFile(abroad, home, "My Vivarions");
    const std::string back = home.Ask(come + "outs gtos 0 " + dump + "outv va00");
    EXPECT_TRUE(back == left) << back.size() << " " << left.size();
}

// An author packs what lies in the journal; a friend needs nothing but the file and one command.
TEST(Travel, AGiftNeedsOneCommand) {
    GameWithRoom author, friendly;
    const std::string packed = "My Agents/pinwheel.agent";
    EXPECT_EQ(author.Ask("outv pray make 1 \"pinwheel.txt\" 0 \"pinwheel.agent\" va00"), "0\n");
    ASSERT_TRUE(author.Has(packed));
    // The starter game brings the same along.
    EXPECT_TRUE(Unpack(author.Path(packed)) ==
                Unpack(SourceFolder() + "/content/starter/" + packed));
    std::filesystem::remove(friendly.Path("Images/pinwheel.s32"));
    std::filesystem::rename(author.Path(packed), friendly.Path(packed));
    // A newer version takes the old one's place.
    const std::string unpack = "outv pray injt \"Pinwheel\" 1 va00 outv totl 2 45 1 ";
    EXPECT_EQ(friendly.Ask("pray refr " + unpack + unpack), "0101\n");
    EXPECT_EQ(friendly.Read("Images/pinwheel.s32"), author.Read("Journal/pinwheel.s32"));
}
