#include <unistd.h>

#include <cstdlib>
#include <iostream>

#include "service/stand_in_service.h"

// Runs the stand-in for the online service, to play with two games on one machine.
int main(int argumentCount, char** arguments) {
    const StandInService service(argumentCount > 1 ? std::atoi(arguments[1]) : 49152);
    std::cout << "Listening on port " << service.GetPort() << std::endl;
    pause();
}
