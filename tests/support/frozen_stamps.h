#pragma once

// A disk on which the time stamps of folders never tell of a change: the worst of those that count
// whole seconds, and of servers with clocks of their own. When this variable of the environment is
// set, this program sees all disks so, and is the engine in place of its tests.
struct FrozenStamps {
    static constexpr char variable[] = "VIVARIONS_TEST_FROZEN_STAMPS";
};
