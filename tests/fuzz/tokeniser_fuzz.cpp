#include <cstdlib>
#include <sstream>

#include "foundation/tokeniser.h"

// Whatever the text, the tokens come to an end.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::istringstream stream(std::string(reinterpret_cast<const char*>(data), size));
    Tokeniser tokens(stream);
    std::string text;
    for (std::size_t count = 0;; ++count) {
        const Tokeniser::Kind kind = tokens.Next(text);
        if (kind == Tokeniser::End || kind == Tokeniser::Error) return 0;
        if (kind == Tokeniser::Symbol && text.empty()) return 0;
        if (count > size) std::abort();
    }
}
