#include "agents/machine_pool.h"

#include <algorithm>

#include "script/vexo_machine.h"

std::vector<const VEXOMachine*> MachinePool::atWork;
std::vector<std::unique_ptr<VEXOMachine>> MachinePool::returnedAtWork;
std::vector<std::unique_ptr<VEXOMachine>> MachinePool::idle;

std::unique_ptr<VEXOMachine> MachinePool::Take() {
    if (idle.empty()) return std::make_unique<VEXOMachine>();
    std::unique_ptr<VEXOMachine> machine = std::move(idle.back());
    idle.pop_back();
    return machine;
}

void MachinePool::GiveBack(std::unique_ptr<VEXOMachine> machine) {
    if (!machine) return;
    if (!IsAtWork(*machine)) {
        machine->StopScriptExecuting();
        Keep(std::move(machine));
        return;
    }
    VEXOMachine& working = *machine;
    returnedAtWork.push_back(std::move(machine));
    working.StopScriptExecuting();
}

// Files that a script has opened go with its agent.
void MachinePool::Keep(std::unique_ptr<VEXOMachine> machine) {
    constexpr std::size_t most = 4096;
    if (idle.size() < most && !machine->GetOutput() && !machine->GetInput()) {
        idle.push_back(std::move(machine));
    }
}

bool MachinePool::IsAtWork(const VEXOMachine& machine) {
    return std::find(atWork.begin(), atWork.end(), &machine) != atWork.end();
}

class MachinePool::Work {
public:
    explicit Work(VEXOMachine& running) : machine(running) { atWork.push_back(&running); }
    ~Work() {
        atWork.pop_back();
        const auto returned =
            std::find_if(returnedAtWork.begin(), returnedAtWork.end(),
                         [this](const auto& other) { return other.get() == &machine; });
        if (returned == returnedAtWork.end() || IsAtWork(machine)) return;
        std::unique_ptr<VEXOMachine> finished = std::move(*returned);
        returnedAtWork.erase(returned);
        Keep(std::move(finished));
    }
    Work(const Work&) = delete;
    Work& operator=(const Work&) = delete;

private:
    VEXOMachine& machine;
};

void MachinePool::Run(VEXOMachine& machine, int quanta) {
    const Work work(machine);
    machine.UpdateVM(quanta);
}
