#pragma once

#include <deque>
#include <string>
#include <string_view>
#include <vector>

// Music is written in steps of this many seconds. What falls due before the next step happens in
// this one.
constexpr double musicStep = 0.05;

// One operation with two numbers. Each is a constant or a variable, which is read when the
// expression is evaluated.
class MusicExpression {
public:
    struct Operand {
        const float* variable = nullptr;
        float constant = 0;
        float Get() const { return variable ? *variable : constant; }
    };
    enum class Operator {
        None,  // a alone
        Add,
        Subtract,
        Multiply,
        Divide,
        Mod,
        Div,
        Random,
        SineWave,
        CosineWave,
        Less,
        LessEquals,
        Greater,
        GreaterEquals,
        Equals,
    };

    // False when there is no operator of that name.
    static bool FindOperator(std::string_view name, Operator& found);
    float Evaluate() const;

    Operator operation = Operator::None;
    Operand a, b;
};

struct MusicAssignment {
    float* target;
    MusicExpression expression;
};
using MusicAssignments = std::vector<MusicAssignment>;

void Run(const MusicAssignments& assignments);

// What a music script calls by name and fills with variables and blocks: the music as a whole, a
// track or a layer. Expressions point into it, so it stays where it is.
class MusicUpdatable {
public:
    explicit MusicUpdatable(std::string itsName = {}) : name(std::move(itsName)) {}
    virtual ~MusicUpdatable() = default;
    MusicUpdatable(const MusicUpdatable&) = delete;
    MusicUpdatable& operator=(const MusicUpdatable&) = delete;

    // Null when there is no such variable, or scripts may only read it. The built-in ones count
    // before those that a script declares.
    virtual float* GetVariable(std::string_view variable, bool forAssignment);
    void Declare(const std::string& variable, float value);

    std::string name;
    MusicAssignments initialise;
    MusicAssignments update;
    float updateRate = 0;  // seconds; 0: at every step

protected:
    void Initialise(double now);
    void RunUpdate(double now);

private:
    struct Variable {
        std::string name;
        float value;
        float initial;
    };
    std::deque<Variable> variables;
    double nextUpdate = 0;
};
