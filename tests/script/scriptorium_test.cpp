/*
 * Checks how scripts are stored under a classifier, found again, saved and removed, and how script
 * files become such entries. Make compiles a source and gives it its key; the tests put the result
 * into a Scriptorium of their own or, where scripts ask for it, into the current one. The
 * installer tests start from text instead: ReadText cuts it into sections, and what arrived in the
 * Scriptorium or in the output is compared.
 */
#include "script/scriptorium.h"

#include <gtest/gtest.h>

#include <sstream>

#include "foundation/log.h"
#include "script/orderiser.h"
#include "script/request_table.h"
#include "script/vxs_installer.h"
#include "support/game_folder.h"
#include "world/world.h"

namespace {

ScriptHandle Make(const Classifier& key, const char* source = "inst") {
    // The source must compile, since the handle is used without a check.
    ScriptHandle script = Orderiser().OrderFromVXS(source);
    script->classifier = key;
    return script;
}

TEST(Scriptorium, FallsBackToWiderClasses) {
    Scriptorium scripts;
    for (const Classifier& key : {Classifier(2, 3, 4, 9), Classifier(2, 3, 0, 9),
                                  Classifier(2, 0, 0, 9), Classifier(0, 0, 0, 9)}) {
        scripts.InstallScript(Make(key));
    }
    const struct {
        Classifier asked, found;
    } rows[] = {{{2, 3, 4, 9}, {2, 3, 4, 9}},
                {{2, 3, 7, 9}, {2, 3, 0, 9}},
                {{2, 5, 4, 9}, {2, 0, 0, 9}},
                {{1, 3, 4, 9}, {0, 0, 0, 9}}};
    for (const auto& row : rows) {
        EXPECT_EQ(row.found, scripts.FindScript(row.asked)->classifier);
    }
    // Family, genus and species widen to 0, but the event does not. Lookup doesn't widen at all: 2
    // 3 7 9 finds nothing, though FindScript gives 2 3 0 9 for it.
    EXPECT_FALSE(scripts.FindScript(Classifier(2, 3, 4, 10)));
    EXPECT_FALSE(scripts.Lookup(Classifier(2, 3, 7, 9)));
}

TEST(Scriptorium, KeepsRunningScripts) {
    Scriptorium scripts;
    const Classifier key(2, 1, 5, 9);
    const ScriptHandle running = Make(key, "wait 5");
    scripts.InstallScript(running);
    // The test plays the machine: a count above 0 marks the script as running.
    running->useCount = 1;
    EXPECT_FALSE(scripts.InstallScript(Make(key, "wait 6")));
    // Source that differs only in case and blanks counts as the same script: the call succeeds,
    // yet the running one stays in place.
    EXPECT_TRUE(scripts.InstallScript(Make(key, "WAIT  5")));
    EXPECT_EQ(running, scripts.Lookup(key));
    EXPECT_EQ(Scriptorium::Removal::Running, scripts.RemoveScript(key));

    running->useCount = 0;
    EXPECT_TRUE(scripts.InstallScript(Make(key, "wait 6")));
    EXPECT_NE(running, scripts.Lookup(key));
    EXPECT_EQ(1u, scripts.ClassifiersForEvent(9).size());
    EXPECT_EQ(Scriptorium::Removal::Removed, scripts.RemoveScript(key));
    EXPECT_EQ(Scriptorium::Removal::NotPresent, scripts.RemoveScript(key));
    EXPECT_TRUE(scripts.ClassifiersForEvent(9).empty());
}

TEST(Scriptorium, SavesItsScripts) {
    Scriptorium scripts;
    scripts.InstallScript(Make(Classifier(2, 1, 5, 9), "wait 5"));
    scripts.InstallScript(Make(Classifier(-1, 1, 5, 10), "wait 6"));
    std::stringstream file;
    {
        // The writing archive ends with this block, before the other one reads the same stream.
        VivarionsArchive archive(file, VivarionsArchive::currentVersion);
        scripts.Write(archive);
    }
    VivarionsArchive archive(file);
    Scriptorium copy;
    // Reading replaces what was there: this script must be gone for the keys to be equal.
    copy.InstallScript(Make(Classifier(1, 1, 1, 1)));
    EXPECT_TRUE(copy.Read(archive));
    EXPECT_EQ(scripts.GetKeys(), copy.GetKeys());
    EXPECT_EQ("wait 5", copy.Lookup(Classifier(2, 1, 5, 9))->debugInfo->source);
    // The lists by event have to be filled by reading as well.
    EXPECT_EQ(1u, copy.ClassifiersForEvent(10).size());
}

// Machines remember places in the code: code of another size must not take their script's place.
TEST(Scriptorium, RefusesSavedCodeThatDoesNotFit) {
    for (const char* source : {"wait 5 slow", "no command"}) {
        ScriptHandle script = Make(Classifier(2, 1, 5, 9), "wait 5");
        // The code was made from wait 5 and takes 10 bytes with its stop. With slow the source
        // would make 12 bytes, and the other source doesn't compile, so neither fits the saved
        // code.
        script->debugInfo->source = source;
        std::stringstream file;
        {
            VivarionsArchive archive(file, VivarionsArchive::currentVersion);
            script->Write(archive);
        }
        VivarionsArchive archive(file);
        EXPECT_THROW(MacroScript().Read(archive), BasicException) << source;
    }
}

TEST(Scriptorium, IsListedAndPrunedByScripts) {
    World world;
    for (const Classifier& key : {Classifier(2, 1, 5, 10), Classifier(2, 1, 5, 9),
                                  Classifier(2, 3, 1, 9), Classifier(-1, 0, 0, 9)}) {
        Scriptorium::Current()->InstallScript(Make(key));
    }
    // Family -1 is written as the unsigned 4294967295 and sorts behind 2. Removing a script that
    // isn't there is no error, so the second scrx passes.
    CheckScripts({
        {"gids root", "2 4294967295 "},
        {"gids fmly 2", "1 3 "},
        {"gids gnus 2 1", "5 "},
        {"gids spcs 2 1 5", "9 10 "},
        {"gids fmly 7", ""},
        {"gids dump", "GIDS1\n2 1 5 9\n2 1 5 10\n2 3 1 9\n4294967295 0 0 9\n"},
        {"outv sorq 2 1 5 9 outv sorq 2 1 4 9 outs sorc 2 1 5 9", "10inst"},
        {"outs sorc 2 1 4 9", "There is no script 2 1 4 9", failed},
        {"scrx 2 1 5 9 scrx 2 1 5 9 gids spcs 2 1 5", "10 "},
    });
    Scriptorium::Current()->Lookup(Classifier(2, 1, 5, 10))->useCount = 1;
    CheckScripts(
        {{"scrx 2 1 5 10", "The script 2 1 5 10 is running and can't be removed", failed}});
    // No machine exists that would lower the count again.
    Scriptorium::Current()->Lookup(Classifier(2, 1, 5, 10))->useCount = 0;
}

// ---- Script files

std::string Install(Scriptorium& scripts, const std::string& file,
                    VxsInstaller::Options options = {}, bool expected = true) {
    // The caller gets what the installer wrote, which is empty when there was nothing to report.
    std::ostringstream output;
    EXPECT_EQ(expected, VxsInstaller(scripts).ReadText(file, options, &output)) << file;
    return output.str();
}

TEST(VxsInstaller, SplitsFilesIntoSections) {
    const Classifier key(2, 1, 5, 9);
    // Words behind the four numbers of a header are ignored, line ends become blanks, and a
    // section that the end of the file cuts off still counts. Curly double quotes turn into
    // apostrophes, since plain ones would end the text.
    const struct {
        const char* file;
        const char* event;  // the source of the script 2 1 5 9; none when it isn't there
    } rows[] = {
        {"inst\nscrp 2 1 5 9 noise\n* remark\n  wait 1\r\nslow\nendm\ninst", "wait 1 slow "},
        {"scrp 2 1 5 9\nendm", ""},
        {"scrp 2 1 5 9\ninst", "inst "},
        {"iscr\nscrp 2 1 5 9\nscrp\nendm", nullptr},  // a second header is text
        {"rscr\nscrp 2 1 5 9\ninst\nendm", nullptr},
        // A remark behind code must not swallow the next line; a star in a text is no remark.
        {"scrp 2 1 5 9\nouts \"a*b\" * \"note\nwait 5* note\nendm", "outs \"a*b\" wait 5 "},
        {"scrp 2 1 5 9\nouts \"a\n b * c\" * note\ninst", "outs \"a b * c\" inst "},
        {"\xEF\xBB\xBFscrp 2 1 5 9\nouts \"é – “a”\"", "outs \"\xe9 - 'a'\" "},
    };
    for (const auto& row : rows) {
        Scriptorium scripts;
        std::ostringstream errors;
        VxsInstaller(scripts).ReadText(row.file, {}, &errors);
        const ScriptHandle script = scripts.Lookup(key);
        ASSERT_EQ(row.event != nullptr, static_cast<bool>(script)) << row.file << errors.str();
        EXPECT_EQ(row.event ? row.event : "", script ? script->debugInfo->source : "");
    }
}

TEST(VxsInstaller, ReportsWhatFails) {
    const GameFolder game;
    Scriptorium scripts;
    const std::string bad = Install(
        scripts, "scrp 1 1 1 1\nendm\nscrp 1 1 1 2\nblah\nendm\nscrp 1 1 1 3\nendm", {}, false);
    EXPECT_TRUE(bad.starts_with("1 1 1 2\n")) << bad;
    EXPECT_TRUE(bad.ends_with("\n [{@}blah ]")) << bad;
    // Installing stops at the failure: 1 1 1 1 stays, and 1 1 1 3 is not reached.
    EXPECT_EQ(1u, scripts.GetKeys().size());

    const std::string open = Install(scripts, "scrp 1 1 1 4\ninst\nrscr\ninst", {}, false);
    EXPECT_TRUE(open.ends_with("\nThere is no endm between scrp 1 1 1 4 and rscr\n")) << open;
    FlightRecorder::EndLog();  // the next one begins here
    // At the end of the file a missing endm is only logged; before another section it is an error,
    // as above.
    EXPECT_EQ("", Install(scripts, "scrp 1 1 1 1\ninst")) << "it may be meant";
    const std::string log = game.Read("vivarions_engine_logfile.txt");
    FlightRecorder::EndLog();
    EXPECT_NE(log.npos, log.find("no endm between scrp 1 1 1 1 and the end of the file")) << log;

    // Numbers that can't be read must not make a script for every agent.
    EXPECT_NE("", Install(scripts, "scrp 2 1 x 9\nendm", {}, false));
    EXPECT_EQ(1u, scripts.GetKeys().size());
    // With event sections dropped, the one with the bad number is passed over, so there is nothing
    // to report.
    EXPECT_EQ("", Install(scripts, "scrp 2 1 x 9\nendm", {.dropEventSections = true}));

    std::ostringstream output;
    EXPECT_FALSE(VxsInstaller(scripts).OpenFile("/nowhere/a.vxs", {}, &output));
    EXPECT_TRUE(output.str().starts_with("/nowhere/a.vxs\n"));
    game.Write("huge on paper.vxs", "");
    // The file is stretched to 20971520 bytes without writing them, and OpenFile must refuse it.
    std::filesystem::resize_file(game.Path("huge on paper.vxs"), 20 << 20);
    EXPECT_FALSE(VxsInstaller(scripts).OpenFile("huge on paper.vxs", {}, &output));
}

}  // namespace
