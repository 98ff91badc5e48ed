#include "foundation/symbol_map.h"

#include <cxxabi.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <memory>
#include <sstream>

namespace {

struct Symbol {
    std::uintptr_t address = 0;
    std::string name, object;
};

std::string FindLibrary(const std::vector<ProgramImage>& images, std::uintptr_t address) {
    for (const ProgramImage& image : images) {
        if (address < image.base || address - image.base >= image.size) continue;
        return "  [" + image.path.substr(image.path.rfind('/') + 1) + ']';
    }
    return {};
}

std::string DisplayName(const std::string& name) {
    if (!name.starts_with("_Z")) return name;  // of a C function
    const std::unique_ptr<char, void (*)(void*)> readable(
        abi::__cxa_demangle(name.c_str(), nullptr, nullptr, nullptr), std::free);
    return readable ? readable.get() : name;
}

}  // namespace

std::string HexText(std::uintptr_t number) {
    char text[32];
    std::snprintf(text, sizeof text, "0x%08llX", static_cast<unsigned long long>(number));
    return text;
}

std::string ResolveAgainstMapFile(const std::string& mapFile, std::uintptr_t imageBase,
                                  std::uintptr_t imageSize,
                                  const std::vector<std::uintptr_t>& addresses,
                                  const std::vector<ProgramImage>& images) {
    std::ifstream file(mapFile);
    if (!file) return "  Map file not found\n";

    std::uintptr_t preferred = 0;
    std::string line, word;
    bool hasTable = false;
    while (!hasTable && std::getline(file, line)) {
        std::istringstream words(line);
        words >> word;
        if (word == "Preferred") {
            words >> word >> word >> word >> std::hex >> preferred;
        } else {
            hasTable = word == "Address";
        }
    }
    if (!hasTable) return "  Map file has no symbol table\n";
    if (preferred == 0) return "  Map file has no preferred load address\n";
    std::getline(file, line);

    std::vector<Symbol> found(addresses.size());
    while (std::getline(file, line)) {
        std::istringstream words(line);
        Symbol symbol;
        words >> word;
        if (word == "FIXUPS:") break;
        words >> symbol.name >> std::hex >> symbol.address;
        if (!words || symbol.address < preferred) continue;
        symbol.address += imageBase - preferred;
        symbol.object = word;
        while (words >> word)
            symbol.object = word;
        for (std::size_t i = 0; i < addresses.size(); ++i) {
            // All but the first are return addresses, which may already belong to the function
            // after the one that made the call.
            const std::uintptr_t address = addresses[i] - (i > 0);
            if (address >= symbol.address && address - imageBase < imageSize &&
                symbol.address > found[i].address) {
                found[i] = symbol;
            }
        }
    }

    std::string text;
    for (std::size_t i = 0; i < addresses.size(); ++i) {
        text += "  " + HexText(addresses[i]) + "  ";
        if (found[i].name.empty()) {
            text += "(no symbol)" + FindLibrary(images, addresses[i]) + '\n';
        } else {
            text += DisplayName(found[i].name) + "  [" + found[i].object + "]\n";
        }
    }
    return text;
}
