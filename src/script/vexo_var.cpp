#include "script/vexo_var.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <functional>

#include "foundation/archive.h"
#include "foundation/numbers.h"
#include "script/scripted_agent.h"

const VEXOVar VEXOVar::NoSender;
const VEXOVar VEXOVar::NoParameter;

namespace {

// The kind, the number and the stale mark.
constexpr std::size_t numberSize = 3 * sizeof(std::int32_t);

// The classes of the script ordering: integer and float are one.
int OrderClass(VEXOVar::Kind kind) {
    return std::max(0, static_cast<int>(kind) - 1);
}

// NaN sorts after every number.
std::weak_ordering OrderReals(double a, double b) {
    if (std::isnan(a) || std::isnan(b)) return std::isnan(a) <=> std::isnan(b);
    return a < b   ? std::weak_ordering::less
           : b < a ? std::weak_ordering::greater
                   : std::weak_ordering::equivalent;
}

template <class Order>
std::weak_ordering OrderLists(const VEXOVar::Sequence& a, const VEXOVar::Sequence& b, Order order) {
    for (std::size_t i = 0; i < a.size() && i < b.size(); ++i) {
        if (const std::weak_ordering result = order(a[i], b[i]); result != 0) return result;
    }
    return a.size() <=> b.size();
}

}  // namespace

void VEXOVar::FreeContents() {
    switch (kind) {
        case Kind::String:
        case Kind::Blob:
            ValueMemory::GiveBack(text->capacity() + ValueMemory::perPiece);
            delete text;
            break;
        case Kind::Agent:
            agent.~AgentHandle();
            break;
        case Kind::List:
            delete list;
            break;
        default:
            break;
    }
    kind = Kind::Integer;
    integer = 0;
}

// Gets the value ready to hold a number. False when the number went to an agent's velocity.
bool VEXOVar::PrepareNumber(float value) {
    if (kind != Kind::Velocity) {
        FreeContents();
        return true;
    }
    *bound->velocity = value;
    bound->agent->StartMoving();
    return false;
}

std::string* VEXOVar::MakeText(std::string value) {
    ValueMemory::Take(value.capacity() + ValueMemory::perPiece);
    return new std::string(std::move(value));
}

// All texts grow here.
void VEXOVar::ReserveText(std::size_t size) {
    const std::size_t before = text->capacity();
    if (size <= before) return;
    ValueMemory::RequireRoom(size - before);
    text->reserve(std::max(size, std::min(2 * before, size + ValueMemory::limit / 16)));
    ValueMemory::GiveBack(before);
    ValueMemory::Add(text->capacity());
}

void VEXOVar::AppendString(std::string_view more) {
    ReserveText(text->size() + more.size());
    *text += more;
}

void VEXOVar::SetText(Kind newKind, std::string_view value) {
    if (kind == Kind::Velocity) throw TypeErr("VelocityVariable::Set");
    if (kind == Kind::String || kind == Kind::Blob) {
        ReserveText(value.size());
        text->assign(value);
    } else {
        auto* fresh = MakeText(std::string(value));
        Free();
        text = fresh;
    }
    kind = newKind;
    stale = false;
}

void VEXOVar::SetAgent(const AgentHandle& value) {
    if (kind == Kind::Velocity) throw TypeErr("VelocityVariable::Set");
    AgentHandle held(value.GetIdentity());
    Free();
    new (&agent) AgentHandle(std::move(held));
    kind = Kind::Agent;
    stale = false;
}

void VEXOVar::SetList(Sequence value) {
    if (kind == Kind::Velocity) throw TypeErr("VelocityVariable::Set");
    auto* fresh = new List(std::move(value));
    Free();
    list = fresh;
    kind = Kind::List;
    stale = false;
}

void VEXOVar::CopyFrom(const VEXOVar& other) {
    switch (other.GetKind()) {
        case Kind::Integer:
            SetInteger(other.GetInteger());
            break;
        case Kind::Float:
            SetFloat(other.real);
            break;
        case Kind::String:
        case Kind::Blob:
            SetText(other.kind, *other.text);
            break;
        case Kind::Agent:
            SetAgent(other.agent);
            break;
        case Kind::List: {
            const std::uint64_t identity = other.list->identity;  // It may be an element of this.
            SetList(other.GetList());
            list->identity = identity;
            break;
        }
        case Kind::Velocity:
            break;
    }
}

void VEXOVar::TakeFrom(VEXOVar& other) noexcept {
    kind = other.kind;
    stale = other.stale;
    switch (kind) {
        case Kind::Integer:
            integer = other.integer;
            break;
        case Kind::Float:
            real = other.real;
            break;
        case Kind::String:
        case Kind::Blob:
            text = other.text;
            break;
        case Kind::Agent:
            new (&agent) AgentHandle(std::move(other.agent));
            agent.IsValid();
            other.agent.~AgentHandle();
            break;
        case Kind::List:
            list = other.list;
            break;
        case Kind::Velocity:
            bound = other.bound;
            return;  // The binding belongs to the variable's place, so both keep it.
    }
    other.kind = Kind::Integer;
    other.stale = false;
    other.integer = 0;
}

std::int32_t VEXOVar::ConvertToInteger() const {
    if (stale) return 0;
    switch (kind) {
        case Kind::Integer:
            return integer;
        case Kind::Float:
            return TruncToInt32(real);
        case Kind::Velocity:
            return RoundToInt32(*bound->velocity);
        case Kind::Blob:
            throw TypeErr("VEXOVar: a blob cannot be converted to another type");
        default:
            return 0;
    }
}

float VEXOVar::ConvertToFloat() const {
    if (stale) return 0;
    switch (kind) {
        case Kind::Integer:
            return static_cast<float>(integer);
        case Kind::Float:
            return real;
        case Kind::Velocity:
            return *bound->velocity;
        case Kind::Blob:
            throw TypeErr("VEXOVar: a blob cannot be converted to another type");
        default:
            return 0;
    }
}

bool VEXOVar::Equals(const VEXOVar& a, const VEXOVar& b) {
    const Kind kindA = a.GetKind();
    const Kind kindB = b.GetKind();
    if (OrderClass(kindA) != OrderClass(kindB)) return false;
    switch (kindA) {
        case Kind::Integer:
        case Kind::Float:
            if (kindA == Kind::Integer && kindB == Kind::Integer) {
                return a.GetInteger() == b.GetInteger();
            }
            return (kindA == Kind::Float ? a.real : static_cast<double>(a.GetInteger())) ==
                   (kindB == Kind::Float ? b.real : static_cast<double>(b.GetInteger()));
        case Kind::String:
        case Kind::Blob:
            return *a.text == *b.text;
        case Kind::Agent:
            if (!a.agent.IsLive() || !b.agent.IsLive()) {
                return a.agent.IsLive() == b.agent.IsLive();
            }
            return a.agent == b.agent;
        case Kind::List:
            return std::equal(a.GetList().begin(), a.GetList().end(), b.GetList().begin(),
                              b.GetList().end(), Equals);
        case Kind::Velocity:
            break;
    }
    return false;
}

// One pass decides both "less" and "greater": asking for one after the other would double the work
// with each level of nested lists.
std::weak_ordering VEXOVar::Order(const VEXOVar& a, const VEXOVar& b) {
    const Kind kindA = a.GetKind();
    const Kind kindB = b.GetKind();
    if (OrderClass(kindA) != OrderClass(kindB)) return OrderClass(kindA) <=> OrderClass(kindB);
    switch (kindA) {
        case Kind::Integer:
        case Kind::Float:
            if (kindA == Kind::Integer && kindB == Kind::Integer) {
                return a.GetInteger() <=> b.GetInteger();
            }
            return OrderReals(kindA == Kind::Float ? a.real : static_cast<double>(a.GetInteger()),
                              kindB == Kind::Float ? b.real : static_cast<double>(b.GetInteger()));
        case Kind::String:
        case Kind::Blob:
            return *a.text <=> *b.text;
        case Kind::Agent:
            if (!a.agent.IsLive() || !b.agent.IsLive()) {
                return a.agent.IsLive() <=> b.agent.IsLive();
            }
            return a.agent.GetIdentity()->GetUniqueId() <=> b.agent.GetIdentity()->GetUniqueId();
        case Kind::List:
            return OrderLists(a.GetList(), b.GetList(), Order);
        case Kind::Velocity:
            break;
    }
    return std::weak_ordering::equivalent;
}

// Unlike Order it keeps the kinds apart and looks at agents by address, dying or not, so that a
// key stays where it is. NaN comes after all floats and equals itself, or it would match them all.
std::weak_ordering VEXOVar::OrderKeys(const VEXOVar& a, const VEXOVar& b) {
    if (a.kind != b.kind) return a.kind <=> b.kind;
    switch (a.kind) {
        case Kind::Integer:
            return a.integer <=> b.integer;
        case Kind::Float:
            return OrderReals(a.real, b.real);
        case Kind::String:
        case Kind::Blob:
            return *a.text <=> *b.text;
        case Kind::Agent:
            return std::compare_three_way()(a.agent.GetIdentity(), b.agent.GetIdentity());
        case Kind::List:
            return OrderLists(a.list->elements, b.list->elements, OrderKeys);
        case Kind::Velocity:
            break;
    }
    return std::weak_ordering::equivalent;
}

bool VEXOVar::ListDeeperThan(int depth) const {
    if (GetKind() != Kind::List) return depth < 0;
    if (depth <= 0) return true;
    return std::any_of(GetList().begin(), GetList().end(), [depth](const VEXOVar& element) {
        return element.ListDeeperThan(depth - 1);
    });
}

bool VEXOVar::Write(VivarionsArchive& archive) {
    const ArchiveVersion version = archive.GetVersion();
    Kind stored = GetKind();
    if ((stored == Kind::List && version < ArchiveVersion::Lists) ||
        (stored == Kind::Blob && version < ArchiveVersion::Blobs)) {
        std::fprintf(stderr, "VEXOVar::Write: %s converted to integer 0 for save version %d\n",
                     stored == Kind::List ? "list" : "blob", static_cast<int>(version));
        for (int i = 0; i < 3; ++i)
            archive.WriteInt(0);
        return true;
    }
    if (stored == Kind::Integer) {
        // Most variables of most agents: in one piece.
        const std::int32_t record[3] = {static_cast<std::int32_t>(stored), GetInteger(), 0};
        archive.WriteBytes(record, sizeof record);
        return true;
    }
    archive.WriteInt(static_cast<std::int32_t>(stored));
    switch (stored) {
        case Kind::Integer:
        case Kind::Velocity:
            archive.WriteInt(GetInteger());
            break;
        case Kind::Float:
            archive.WriteFloat(real);
            break;
        case Kind::String:
        case Kind::Blob:
            archive.WriteString(*text);
            break;
        case Kind::Agent:
            agent.Write(archive);
            break;
        case Kind::List:
            archive.WriteInt(static_cast<std::int32_t>(GetList().size()));
            for (VEXOVar& element : GetList())
                element.Write(archive);
            break;
    }
    archive.WriteInt(0);
    return true;
}

void VEXOVar::WriteAll(std::span<VEXOVar> variables, std::size_t count, VivarionsArchive& archive) {
    std::size_t used = variables.size();
    while (used > 0 && variables[used - 1].GetKind() == Kind::Integer &&
           variables[used - 1].GetInteger() == 0) {
        --used;
    }
    for (VEXOVar& variable : variables.first(used))
        variable.Write(archive);
    static constexpr std::array<unsigned char, 100 * numberSize> zeros{};
    for (std::size_t left = (count - used) * numberSize; left > 0;) {
        const std::size_t part = std::min(left, zeros.size());
        archive.WriteBytes(zeros.data(), part);
        left -= part;
    }
}

std::size_t VEXOVar::ReadAll(std::span<VEXOVar> variables, VivarionsArchive& archive) {
    std::size_t used = 0;
    while (used < variables.size() && !archive.SkipZeros((variables.size() - used) * numberSize))
        variables[used++].ReadAtDepth(archive, 0);
    return used;
}

bool VEXOVar::Read(VivarionsArchive& archive) {
    if (archive.GetVersion() < ArchiveVersion::Oldest) return false;
    ReadAtDepth(archive, 0);
    return true;
}

void VEXOVar::ReadAtDepth(VivarionsArchive& archive, int depth) {
    const auto stored = static_cast<std::uint32_t>(archive.ReadInt());
    if (stored > static_cast<std::uint32_t>(Kind::Blob)) {
        throw VivarionsArchive::Exception("CRA0013: unknown VEXOVar type");
    }
    switch (static_cast<Kind>(stored)) {
        case Kind::Integer:
        case Kind::Velocity: {
            std::int32_t rest[2];
            archive.ReadBytes(rest, sizeof rest);
            SetInteger(rest[0]);
            stale = rest[1] != 0;
            return;
        }
        case Kind::Float:
            SetFloat(archive.ReadFloat());
            break;
        case Kind::String:
            SetString(archive.ReadString());
            break;
        case Kind::Blob:
            SetBlob(archive.ReadString());
            break;
        case Kind::Agent: {
            AgentHandle handle;
            handle.Read(archive);
            SetAgent(handle);
            break;
        }
        case Kind::List: {
            if (archive.GetVersion() < ArchiveVersion::Lists) {
                SetInteger(0);
                break;
            }
            const auto count = static_cast<std::uint32_t>(archive.ReadInt());
            if (count > static_cast<std::uint32_t>(maxListSize)) {
                throw VivarionsArchive::Exception("CRA0011: list size out of range");
            }
            if (depth >= maxListDepth) {
                throw VivarionsArchive::Exception("CRA0012: list nesting too deep");
            }
            Sequence elements;
            elements.reserve(std::min<std::uint32_t>(count, 5000));
            for (std::uint32_t i = 0; i < count; ++i) {
                elements.emplace_back().ReadAtDepth(archive, depth + 1);
            }
            SetList(std::move(elements));
            break;
        }
    }
    stale = archive.ReadInt() != 0;
}
