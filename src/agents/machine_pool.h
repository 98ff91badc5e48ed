#pragma once

#include <memory>
#include <vector>

class VEXOMachine;

// The script machines of all agents. A machine that has stopped remembers nothing, so an agent
// holds one only while it runs a script, and the memory stays warm for the next agent.
//
// A script can end any agent in the middle of a command of that agent's own machine. Machines come
// back here for that reason: one that is at work is kept until its command has returned.
class MachinePool {
public:
    static std::unique_ptr<VEXOMachine> Take();
    // Stops the machine.
    static void GiveBack(std::unique_ptr<VEXOMachine> machine);
    static void Run(VEXOMachine& machine, int quanta);
    static bool IsAtWork(const VEXOMachine& machine);

private:
    class Work;
    static void Keep(std::unique_ptr<VEXOMachine> machine);

    static std::vector<const VEXOMachine*> atWork;
    static std::vector<std::unique_ptr<VEXOMachine>> returnedAtWork;
    static std::vector<std::unique_ptr<VEXOMachine>> idle;
};
