#include "foundation/log.h"

#include <gtest/gtest.h>

#include <thread>

#include "foundation/app_requests.h"
#include "foundation/error_message.h"
#include "support/temporary_folder.h"

namespace {

constexpr const char* logFile = "vivarions_engine_logfile.txt";

class LogTest : public testing::Test {
protected:
    LogTest() {
        FlightRecorder::EndLog();
        scope = std::make_unique<WorkingFolderScope>(folder.Path());
    }
    ~LogTest() override {
        FlightRecorder::EndLog();
        FlightRecorder::SetMask(FlightRecorder::Fatal);
    }
    // The log without its first block.
    std::string Lines() const {
        const std::string text = folder.Read(logFile);
        const std::size_t header = text.find("\n\n");
        return header == std::string::npos ? text : text.substr(header + 2);
    }

    const TemporaryFolder folder;
    std::unique_ptr<WorkingFolderScope> scope;
};

TEST_F(LogTest, WritesWhatTheMaskAsksFor) {
    FlightRecorder::SetMask(1);
    FlightRecorder::Log(64, "Loading modules");
    EXPECT_FALSE(folder.Has(logFile));
    FlightRecorder::Log(65, "%s", std::string(5000, 'x').c_str());
    FlightRecorder::SetMask(0);
    FlightRecorder::Log(1, "no");
    FlightRecorder::Log(0, "always %d", 1);
    const std::string text = folder.Read(logFile);
    EXPECT_EQ(text.find(std::string(52, '-') + "\nLOG STARTED " + SystemInfo::OSVersion() + "\n"),
              0u);
    EXPECT_EQ(Lines(), std::string(4094, 'x') + "\nalways 1\n");
    FlightRecorder::EndLog();
    EXPECT_NE(folder.Read(logFile).find("always 1\n\nLOG ENDED "), std::string::npos);
}

TEST_F(LogTest, KeepsLinesOfSeveralThreadsWhole) {
    FlightRecorder::SetMask(32);
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t) {
        threads.emplace_back([t] {
            for (int i = 0; i < 200; ++i)
                FlightRecorder::Log(32, "%s", std::string(50, 'a' + t).c_str());
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    std::istringstream lines(Lines());
    int count = 0;
    for (std::string line; std::getline(lines, line); ++count) {
        ASSERT_EQ(line, std::string(50, line[0]));
    }
    EXPECT_EQ(count, 800);
}

TEST_F(LogTest, AnErrorThatNobodySeesIsLoggedAndPassesOn) {
    FlightRecorder::SetMask(1);
    setenv("K7Q_DIALOGS", "0", 1);
    const bool quit = appRequests.quit;
    ErrorMessageHandler::Show("file_error", 3, "Here", "100%s.txt");
    EXPECT_EQ(appRequests.quit, quit);
    const std::string text = "The file \"100%s.txt\" is empty";
    EXPECT_EQ(Lines().find("Error dialog (Here): " + text + "\nError in: Here\n" + text + "\n\n" +
                           SystemInfo::OSVersion()),
              0u);
    EXPECT_EQ(ErrorMessageHandler::Format("file_error", 3, "Here", "x"),
              "Here\n\nThe file \"x\" is empty");
    EXPECT_THROW(ErrorMessageHandler::Show("no such tag", 0, "Here"), Catalogue::Err);
    EXPECT_THROW(ErrorMessageHandler::Throw("archive_error", 3, "Here"), BasicException);
}

}  // namespace
