#pragma once

#include <string>

#include "foundation/agent_handle.h"
#include "foundation/archive.h"

// Copies of single agents, with their scripts, variables and pictures. What a copy says of other
// agents depends on the mode: CutOut forgets them, KeepOthers means the same ones and is for copies
// that are read back at once.

std::string WriteAgentCopy(const AgentHandle& agent, VivarionsArchive::ExportMode mode,
                           int version = VivarionsArchive::currentVersion);

// A new agent, which has yet to be added to the agent manager. Throws when the copy is damaged or
// holds something else; nothing is left of it then.
AgentHandle ReadAgentCopy(const std::string& copy, VivarionsArchive::ExportMode mode);
// The same for a CutOut copy from long ago or far away. Whatever held the agent then is not here.
AgentHandle ReadLoneAgent(const std::string& copy);
