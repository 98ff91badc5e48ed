#pragma once

#include <cassert>
#include <compare>
#include <cstdint>
#include <span>
#include <string>
#include <utility>

#include "foundation/agent_handle.h"
#include "foundation/exception.h"
#include "script/value_list.h"

class ScriptedAgent;
class VivarionsArchive;

// The velocity of an agent, as VELX and VELY show it to scripts: storing sets the agent in motion.
struct VelocityBinding {
    ScriptedAgent* agent;
    float* velocity;
};

// The one value type of the script language. It owns its text or list and holds a counted
// reference to its agent; copies are deep. Sixteen bytes, since every agent has two hundred.
//
// "Stale" is a lazy reset: a stale value still holds its old contents (and their memory), but
// reads as integer 0. Whoever stores a value clears the mark; Resolve makes the 0 real.
class VEXOVar {
public:
    // The codes stand in archives. Velocity is bound to an agent's motion and shows as Integer.
    enum class Kind : std::uint8_t { Integer, Float, String, Agent, List, Blob, Velocity };
    using Sequence = ValueList<VEXOVar>;

    class TypeErr : public BasicException {
    public:
        using BasicException::BasicException;
    };

    VEXOVar() noexcept : integer(0) {}
    explicit VEXOVar(std::int32_t value) noexcept : integer(value) {}
    explicit VEXOVar(float value) noexcept : kind(Kind::Float), real(value) {}
    explicit VEXOVar(std::string value) : kind(Kind::String), text(MakeText(std::move(value))) {}
    explicit VEXOVar(const char* value) : VEXOVar(std::string(value)) {}
    explicit VEXOVar(AgentHandle value) noexcept : kind(Kind::Agent), agent(std::move(value)) {
        agent.IsValid();
    }
    explicit VEXOVar(Sequence value) : kind(Kind::List), list(new List(std::move(value))) {}
    explicit VEXOVar(const VelocityBinding* binding) noexcept
        : kind(Kind::Velocity), bound(binding) {}

    VEXOVar(const VEXOVar& other) : integer(0) { CopyFrom(other); }
    VEXOVar(VEXOVar&& other) noexcept : integer(0) { TakeFrom(other); }
    VEXOVar& operator=(const VEXOVar& other) {
        if (this != &other) CopyFrom(other);
        return *this;
    }
    VEXOVar& operator=(VEXOVar&& other) {
        if (kind == Kind::Velocity) return *this = other;  // It stays bound.
        if (this != &other) {
            Free();
            TakeFrom(other);
        }
        return *this;
    }
    ~VEXOVar() { Free(); }

    // A stale value counts as an integer.
    Kind GetKind() const { return stale || kind == Kind::Velocity ? Kind::Integer : kind; }
    bool IsNumber() const { return GetKind() <= Kind::Float; }
    bool IsStale() const { return stale; }
    bool IsPlainInteger() const { return kind == Kind::Integer && !stale; }
    void MarkStale() { stale = true; }
    void Resolve() {
        if (stale) SetInteger(0);
    }

    // Reading. Numbers convert into each other, a text, agent or list gives 0; a blob throws.
    // Texts, agents and lists are asked for only where the kind says so.
    std::int32_t GetInteger() const {
        return kind == Kind::Integer && !stale ? integer : ConvertToInteger();
    }
    float GetFloat() const { return kind == Kind::Float && !stale ? real : ConvertToFloat(); }
    // Of a blob too.
    const std::string& GetString() const {
        assert(GetKind() == Kind::String || GetKind() == Kind::Blob);
        return *text;
    }
    // For changes that keep its length.
    std::string& GetString() { return const_cast<std::string&>(std::as_const(*this).GetString()); }
    // Null when the agent is dying.
    AgentHandle GetAgent() const { return GetAgentHandle(); }
    const AgentHandle& GetAgentHandle() const {
        assert(GetKind() == Kind::Agent);
        return agent;
    }
    const Sequence& GetList() const {
        assert(GetKind() == Kind::List);
        return list->elements;
    }
    Sequence& GetList() { return const_cast<Sequence&>(std::as_const(*this).GetList()); }
    // Another one for every list that was ever made. Copies keep it: a list that was put aside, or
    // lent to another script, comes back as the same.
    std::uint64_t GetListIdentity() const { return list->identity; }

    // Storing clears the stale mark. A velocity stays bound and takes numbers only.
    void SetInteger(std::int32_t value) {
        if (kind > Kind::Float && !PrepareNumber(static_cast<float>(value))) return;
        kind = Kind::Integer;
        stale = false;
        integer = value;
    }
    void SetFloat(float value) {
        if (kind > Kind::Float && !PrepareNumber(value)) return;
        kind = Kind::Float;
        stale = false;
        real = value;
    }
    void SetString(std::string_view value) { SetText(Kind::String, value); }
    void SetBlob(std::string_view value) { SetText(Kind::Blob, value); }
    void AppendString(std::string_view more);  // to a string
    void SetAgent(const AgentHandle& value);
    void SetList(Sequence value);

    static bool Equals(const VEXOVar& a, const VEXOVar& b);
    // The ordering of conditions and sorting: numbers, strings, agents, lists, blobs.
    static bool Less(const VEXOVar& a, const VEXOVar& b) { return Order(a, b) < 0; }
    // The key order of named variables, strict for every pair of values.
    static bool Compare(const VEXOVar& a, const VEXOVar& b) { return OrderKeys(a, b) < 0; }
    struct KeyOrder {
        bool operator()(const VEXOVar& a, const VEXOVar& b) const { return Compare(a, b); }
    };
    // True when the value is a list that nests more than that many levels.
    bool ListDeeperThan(int depth) const;

    bool Write(VivarionsArchive& archive);
    bool Read(VivarionsArchive& archive);
    void ReadAtDepth(VivarionsArchive& archive, int depth);
    // For the many of an agent or script, of which few are used. Those behind the variables, up to
    // the count, are 0.
    static void WriteAll(std::span<VEXOVar> variables, std::size_t count,
                         VivarionsArchive& archive);
    // The variables must be 0. Returns how many of them may not be any more.
    static std::size_t ReadAll(std::span<VEXOVar> variables, VivarionsArchive& archive);

    // What an event without a sender or parameter passes. Never changed.
    static const VEXOVar NoSender;
    static const VEXOVar NoParameter;

    static constexpr int maxListDepth = 100;
    static constexpr std::int32_t maxListSize = 1000000;

private:
    struct List {
        explicit List(Sequence content) : elements(std::move(content)) {}
        Sequence elements;
        std::uint64_t identity = ++newest;
        static inline std::uint64_t newest = 0;
    };

    static std::string* MakeText(std::string value);
    void ReserveText(std::size_t size);
    static std::weak_ordering Order(const VEXOVar& a, const VEXOVar& b);
    static std::weak_ordering OrderKeys(const VEXOVar& a, const VEXOVar& b);
    void Free() {
        if (kind > Kind::Float) FreeContents();
    }
    void FreeContents();
    bool PrepareNumber(float value);
    void SetText(Kind newKind, std::string_view value);
    void CopyFrom(const VEXOVar& other);
    void TakeFrom(VEXOVar& other) noexcept;
    std::int32_t ConvertToInteger() const;
    float ConvertToFloat() const;

    Kind kind = Kind::Integer;
    bool stale = false;
    union {
        std::int32_t integer;
        float real;
        std::string* text;
        AgentHandle agent;
        List* list;
        const VelocityBinding* bound;
    };
};
static_assert(sizeof(VEXOVar) == 16);
