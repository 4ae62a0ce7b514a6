#pragma once

#include "QmInterfaceDataDefine.h"

#include <deque>
#include <string>

/// The bars above and below a scene, and a text in the lower one: the mission's caption, else what is wrong with the stage.
class CQmCaption : public CQmInterfaceObject
{
public:
    void Setup() override;
    void Update() override;
    void Render() override;

    void Show(int nText, int nLength);                           // of the table, in the language that is spoken when it is drawn
    void AddNotice(const std::string& words);                    // the game's own words, with names of the map; each is read in its turn
    static std::string EncodeNotice(const std::string& words);   // with a path from the start folder on, as the font of the menus takes it
    bool IsInNotices(const std::string& name) const;             // of a file, in those that are still to be read
    bool IsDone() const { return m_fTime <= 0; }
    float GetLetterBoxState() const { return m_fBar; }   // 0 open to 1 closed

    bool m_bLetterBox = false;

private:
    struct Notice
    {
        std::string Text;
        int nUpdates;   // left; they pass while the stage stands still, too
    };

    bool IsCaptionSeen() const;   // else notices are
    void DrawLines(const std::string& text, const char* szGap, int nLeft, int nRight) const;   // it may break at gaps

    int m_nWidth = 0, m_nHeight = 0;   // of the screen
    float m_fBar = 0;
    int m_nText = -1;
    float m_fTime = 0;   // tenths count down every sixth update
    std::deque<Notice> m_Notices;
};
