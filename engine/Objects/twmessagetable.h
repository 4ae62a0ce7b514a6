#pragma once
#include <cstdint>
#include <initializer_list>
#include <type_traits>
#include <vector>

/// The parameters of an object message.
struct TwMessageParams
{
    intptr_t p1, p2, p3;

    int Int(intptr_t p) const { return int(p); }
    template <class T>
    T* Ptr(intptr_t p) const
    {
        return reinterpret_cast<T*>(p);
    }
};

/// Handlers by message number: rows of a number and a function without captures. A function without a result answers 1.
template <class... Args>
class TwMessageTable
{
public:
    using Answer = intptr_t (*)(Args...);
    struct Row
    {
        template <class Function>
        Row(int nMsg, Function) : nMsg(nMsg), pfnAnswer(&Call<Function>)
        {}

        int nMsg;
        Answer pfnAnswer;
    };

    TwMessageTable(std::initializer_list<Row> rows)
    {
        for (const Row& row : rows) {
            if (row.nMsg >= int(m_Answers.size()))
                m_Answers.resize(row.nMsg + 1);
            m_Answers[row.nMsg] = row.pfnAnswer;
        }
    }

    /// Null for a message that the table does not know.
    Answer Find(int nMsg) const { return unsigned(nMsg) < m_Answers.size() ? m_Answers[nMsg] : nullptr; }

private:
    template <class Function>
    static intptr_t Call(Args... args)
    {
        using Result = std::invoke_result_t<Function, Args...>;
        if constexpr (std::is_void_v<Result>) {
            Function()(args...);
            return 1;
        } else if constexpr (std::is_pointer_v<Result>) {
            return reinterpret_cast<intptr_t>(Function()(args...));
        } else {
            return static_cast<intptr_t>(Function()(args...));
        }
    }

    std::vector<Answer> m_Answers;   // by message number, which are small
};
