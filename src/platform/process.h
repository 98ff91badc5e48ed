#pragma once

#include <cstdio>
#include <string>

// What the system lets a program do about itself.

// Whether somebody watches this stream in a terminal; then standard output or standard error.
bool IsTerminal(std::FILE* stream);
bool HasTerminal();
// Tells somebody who watches in a terminal, if the program still runs after so many seconds.
void TellAfter(unsigned seconds, const char* line);
// Sends standard output and standard error to two files in the working folder or, where that can't
// be written, in the one for temporary files. What can't be opened stays as it was.
void RedirectOutput(const std::string& outputFile, const std::string& errorFile);

// Lets the program go on when nobody reads its output any more.
void SurviveClosedOutput();

// Calls the function when the user or the system asks the program to end. It may only set flags.
void OnEndRequest(void (*function)());
// Whether that has happened. Nobody is there to answer questions any more.
bool IsEndRequested();

// A dialog is a process of its own, which this one waits for. Meanwhile such a request closes it
// unanswered, and so does the end of this one, however it comes.
class DialogScope {
public:
    DialogScope();
    ~DialogScope();
    DialogScope(const DialogScope&) = delete;
    DialogScope& operator=(const DialogScope&) = delete;
};

// For the main thread, before it needs much. The agents of a world may refer to each other in a
// long row, and each is saved and read inside the one before.
void LetStackGrow();

// The folder in which another program of this user works, if this one does, too, or below it.
std::string FolderAround(unsigned process);

// Ends the program at once, without any clean-up.
[[noreturn]] void EndProcess(int exitCode);
