#pragma once

#include <utility>
#include <vector>

/// A list for the length of a function whose memory serves the next one, since a battle needs thousands a second. Others may be made
/// while it exists.
template <class T>
class CQmKeptList : public std::vector<T>
{
public:
    CQmKeptList()
    {
        if (s_Free.empty())
            return;
        this->swap(s_Free.back());
        s_Free.pop_back();
    }
    ~CQmKeptList()
    {
        this->clear();
        s_Free.push_back(std::move(*this));
    }
    CQmKeptList(const CQmKeptList&) = delete;
    CQmKeptList& operator=(const CQmKeptList&) = delete;

private:
    static inline std::vector<std::vector<T>> s_Free;
};
