#include <unistd.h>

#include <cstdlib>
#include <iostream>

#include "service/stand_in_service.h"

// Runs the stand-in for the online service, to play with two games on one machine. It takes its
// port and the folder in which it keeps users and files.
int main(int argumentCount, char** arguments) {
    const StandInService service(argumentCount > 1 ? std::atoi(arguments[1]) : 49152,
                                 argumentCount > 2 ? arguments[2] : "");
    std::cout << "Listening on port " << service.GetPort() << std::endl;
    pause();
}
