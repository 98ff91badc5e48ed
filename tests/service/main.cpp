#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <exception>
#include <iostream>
#include <string>
#include <vector>

#include "service/stand_in_service.h"

// Runs the stand-in for the online service, to play with two games on one machine.
int main(int argumentCount, char** arguments) {
    std::vector<std::string> words(arguments + 1, arguments + argumentCount);
    const bool asks = !words.empty() && (words[0] == "--help" || words[0] == "-h");
    words.resize(std::max(words.size(), std::size_t{2}));
    const std::string& port = words[0];
    const bool isPort = port.size() <= 5 && port.find_first_not_of("0123456789") == port.npos &&
                        std::atoi(port.c_str()) <= 65535;
    if (asks || !isPort || words.size() > 2) {
        (asks ? std::cout : std::cerr)
            << "vivarions_service [port [folder]]\n"
               "An online service for the games on this machine. It listens on port 49152 unless\n"
               "another is given, and keeps its users and their files in the folder, if any.\n";
        return asks ? 0 : 2;
    }
    try {
        const StandInService service(port.empty() ? 49152 : std::atoi(port.c_str()), words[1]);
        std::cout << "Listening on port " << service.GetPort() << std::endl;
        pause();
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
