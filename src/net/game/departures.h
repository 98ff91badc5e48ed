#pragma once

#include <string>

// A world that wasn't saved begins again as it was, with those who have left it for another user
// since then. They live there now: this takes them out again, for their last journey counts.
//
// What has left is known by its file in the sender's outbox. There it gets another name when it has
// arrived, and stays until the saved world and its backup know of the journey too.
void TakeOutWhoHasLeft();

// For a file of the outbox that has arrived. False when it keeps its name, and would be sent again.
bool PutAwaySentFile(const std::string& path);
