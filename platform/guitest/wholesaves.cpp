#include "wholesaves.h"

#include "testing/diskfaults.h"
#include "winpath.h"

void ExpectWholeSaves(GuiProgram& program, const std::vector<std::string>& files, const std::function<void()>& change,
                      const std::function<void()>& save)
{
    bool bTold = false;
    const auto saveAndRead = [&] {
        save();
        bTold = !program.Boxes().empty();
        return !bTold;
    };
    ExpectWholeSaves({ToLinuxPath(program.GetFolder().c_str()), files, change, saveAndRead, [&] { return std::exchange(bTold, false); }});
}
