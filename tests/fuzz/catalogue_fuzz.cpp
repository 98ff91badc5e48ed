#include <cstdlib>

#include "foundation/catalogue.h"
#include "support/temporary_folder.h"

// A catalogue that loads is whole, and none of its texts can harm when it is filled with arguments.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const TemporaryFolder folder;
    folder.Write("a.catalogue", {reinterpret_cast<const char*>(data), size});
    Catalogue catalogue;
    try {
        catalogue.Load({folder.Path(), folder.Path()}, "en");
    } catch (const Catalogue::Err&) {
        return 0;
    }
    for (const auto& [name, tag] : catalogue.GetTags()) {
        if (tag.count != static_cast<std::int32_t>(tag.strings.size())) std::abort();
        for (std::int32_t i = 0; i < tag.count; ++i) {
            const std::string& text = catalogue.Get(name, i);
            FormatText(text, 1, "text", 2.5, -1);
            FormatText(text, "text", INT64_MIN);
            if (FormatText(text).size() > 4095) std::abort();
        }
    }
    return 0;
}
