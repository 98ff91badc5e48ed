#pragma once

#include <functional>
#include <string>
#include <vector>

#include "support/temporary_folder.h"

// The real program, running a game of the test's own without a window. The game has the texts of
// the starter game and nothing else, unless the test adds to its folder before Start.
class RunningGame : public TemporaryFolder {
public:
    RunningGame();
    ~RunningGame();

    // Returns once requests are served.
    void Start();
    // Starts the program and waits for its end. Returns the exit code, or minus the signal.
    int RunToEnd(const std::vector<std::string>& arguments = {});
    // Sends a signal, none for 0, and waits for the end.
    int End(int signal);

    // Calls the client with these words. Returns what it writes, and its exit code behind a colon
    // when that isn't 0.
    std::string CallVexo(const std::vector<std::string>& words, const std::string& input = {});
    // The same for a script, without a program for each question.
    std::string Ask(const std::string& script) const;
    std::string GetOutput() const { return home.Read("output.txt"); }

    std::string name;
    std::string videoDriver = "dummy";
    const TemporaryFolder home;  // the player's
    std::string program;
    // Runs in each new process before the program does.
    std::function<void()> prepareProcess = [] {};

private:
    int Launch(const std::vector<std::string>& words, const std::string& input,
               const std::string& output) const;

    int process = 0;
};
