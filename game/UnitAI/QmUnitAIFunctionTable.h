#pragma once

class CQmGameObject;

/// A word of the scripts whose value is the number of a unit's animations of one kind.
struct AI_NATIVE_FUNCTION
{
    const char* szName;
    int nAttr, nType;
};

class CQmUnitAIFunctionTable
{
public:
    static const AI_NATIVE_FUNCTION FUNCTIONS[6];

    static const AI_NATIVE_FUNCTION* Find(const char* szName);   // null: no such word
    static int Evaluate(const char* szName, const CQmGameObject& unit);
};
