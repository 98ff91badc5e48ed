#include "script/handlers/pending/pending.h"

#include <algorithm>

void RaisePending(VEXOMachine&, const char* handler) {
    std::string word = handler;
    word.erase(0, word.find('_') + 1);
    std::replace(word.begin(), word.end(), '_', ' ');
    throw VEXOMachineRunError(word + " is not built yet.");
}
