#include <cstdlib>

#include "foundation/configurator.h"
#include "support/temporary_folder.h"

// A file that is not understood stays as it is; any other comes back the same from being written.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const TemporaryFolder folder;
    const std::string text(reinterpret_cast<const char*>(data), size);
    folder.Write("a.cfg", text);
    bool understood;
    {
        Configurator configurator;
        understood = configurator.Read(folder.Path("a.cfg"));
    }
    const std::string written = folder.Read("a.cfg");
    if (!understood) {
        if (written != text) std::abort();
        return 0;
    }
    {
        Configurator configurator;
        if (!configurator.Read(folder.Path("a.cfg"))) std::abort();
    }
    if (folder.Read("a.cfg") != written) std::abort();
    return 0;
}
