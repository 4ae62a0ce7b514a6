#include "wholesaves.h"

TEST(GameProgram, OpeningAndClosingWritesNothing)
{
    GuiProgram program("", RUN_DIR);
    ExpectNothingWritten(program, RUN_DIR);
}
