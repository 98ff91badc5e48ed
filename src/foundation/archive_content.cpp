#include "foundation/archive_content.h"

#include <ostream>
#include <utility>

#include "foundation/archive.h"
#include "foundation/zlib_packer.h"

namespace {

using Exception = VivarionsArchive::Exception;

// The packer sleeps until it is worth waking.
constexpr std::size_t burst = 16;

}  // namespace

ArchiveContent::Part ArchiveContent::Exchange(Part full) {
    Add({std::move(full), partSize, false});
    const std::lock_guard lock(mutex);
    if (empty.empty()) return Part(new unsigned char[partSize]);
    Part part = std::move(empty.back());
    empty.pop_back();
    return part;
}

void ArchiveContent::End(Part last, std::size_t size) {
    Add({std::move(last), size, true});
}

void ArchiveContent::BreakOff() {
    const std::lock_guard lock(mutex);
    brokenOff = true;
    changed.notify_one();
}

void ArchiveContent::Add(Filled part) {
    const std::lock_guard lock(mutex);
    ended = part.isLast;
    filled.push_back(std::move(part));
    if (ended || filled.size() == burst) changed.notify_one();
}

std::vector<ArchiveContent::Filled> ArchiveContent::Take() {
    std::unique_lock lock(mutex);
    changed.wait(lock, [this] { return ended || brokenOff || filled.size() >= burst; });
    if (brokenOff) throw Exception("The archive was never finished");
    return std::exchange(filled, {});
}

void ArchiveContent::GiveBack(Part part) {
    const std::lock_guard lock(mutex);
    if (!ended && empty.size() < 2 * burst) empty.push_back(std::move(part));
}

void ArchiveContent::Pack(std::ostream& output) {
    const std::unique_ptr<ZlibPacker> packer = ZlibPacker::Make(level);
    if (!packer) throw Exception("CRA0003: zlib failed to initialise");
    output.write(header.data(), header.size());
    for (bool isOver = false; !isOver;) {
        for (Filled& part : Take()) {
            if (!packer->Pack(part.bytes.get(), part.size, part.isLast, output))
                throw Exception("CRA0016: zlib failed to finish compressed archive");
            GiveBack(std::move(part.bytes));
            isOver = part.isLast;
        }
    }
    output.flush();
    if (!output) throw Exception("CRA0015: failed to write compressed archive");
}
