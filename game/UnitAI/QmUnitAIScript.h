#pragma once

#include "QmParamVariable.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

struct AI_ACTION_TYPE;
struct AI_BUILTIN_TYPE;
struct AI_CONDITION_TYPE;

/// A value as a script writes it.
struct AI_PARAM
{
    enum Kind
    {
        CONSTANT,
        GLOBAL,      // the value that the variable has at the time
        PARAMETER,   // of the function whose script this is: what the call passes
        EXPRESSION
    };

    int nKind = CONSTANT;
    int nIndex = -1;          // of all but constants
    CQmParamVariable value;   // of constants; else the name, if it has one
};

/// Values calculated from left to right.
struct CQmAIExpression
{
    std::vector<AI_PARAM> operands;
    std::vector<char> operators;   // + - * /
};

struct CQmAICondition
{
    const AI_CONDITION_TYPE* pType;
    std::vector<AI_PARAM> params;
};

struct CQmAIAction
{
    const AI_ACTION_TYPE* pType;
    std::vector<AI_PARAM> params;
};

struct AI_FILTER
{
    int nCode;
    std::vector<AI_PARAM> params;
};

/// How an element finds its targets.
struct AI_SEARCH
{
    int nType = 0;
    int nTick = 1;   // updates between two searches
    std::vector<AI_PARAM> params;
    std::vector<AI_FILTER> filters;
};

struct AI_CALL
{
    int nFunction;   // among the included ones
    std::vector<AI_PARAM> arguments;
};

/// When all conditions hold, the actions are done and the functions called; else the other actions are done.
struct AI_ELEMENT
{
    int nProcessType = 1, nProcessValue = 0;   // kept for the tool
    int nParentMode = 0;                       // 1: a horse's element is its rider's
    std::optional<AI_SEARCH> search;
    std::vector<CQmAICondition> conditions;
    std::vector<CQmAIAction> actions, elseActions;
    std::vector<AI_CALL> calls;
};

class CQmUnitAIScript;

/// A function that a script includes: one in code, or a script of its own.
struct AI_INCLUDED_FUNCTION
{
    std::string name;
    const AI_BUILTIN_TYPE* pBuiltin = nullptr;
    std::shared_ptr<const CQmUnitAIScript> pScript;   // null: in code

    int GetParamCount() const;
};

/// A unit's behaviour as it is written in AI\Unit. All units that behave alike share one.
class CQmUnitAIScript
{
public:
    /// The script that a unit has already, else the file. Null: not usable, which the console tells with file and line.
    static std::shared_ptr<const CQmUnitAIScript> Load(const std::string& name);

    int FindGlobal(const std::string& name) const;   // -1: none; the last one of that name counts

    std::vector<CQmParamVariable> globals;      // with their first values
    std::vector<CQmParamVariable> parameters;   // of a function
    std::vector<AI_INCLUDED_FUNCTION> functions;
    std::vector<CQmAIExpression> expressions;
    std::vector<AI_ELEMENT> elements;
};
