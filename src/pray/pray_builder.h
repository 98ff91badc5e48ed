#pragma once

#include <string>

// Makes PRAY files from the texts in which authors write what an agent consists of:
//
//     "en"                                   the language, which has no effect
//     (- a comment -)
//     group AGNT "Red ball"                  a chunk of tags
//     "Agent Type" 0                         an integer
//     "Agent Description" "It bounces."      a text
//     "Script 1" @ "red ball.vxs"            a text that is read from a file
//     inline FILE "ball.s16" "ball.s16"      a chunk that holds a whole file
//
// The type of a chunk has four characters, and its name stands behind it.
struct PrayBuild {
    bool succeeded = false;
    std::string report;  // tells the author what was done, and what is wrong
};

// Adds the chunks of a source to a PRAY file, which is made when there is none. What the source
// names is looked for in the folder. After an error, the file keeps the chunks before it.
PrayBuild BuildPrayFile(const std::string& folder, const std::string& source,
                        const std::string& output);
