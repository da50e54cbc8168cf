#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

class QuizStudio;

// Turns rows that were copied from a spreadsheet into questions.
namespace QuizRowsWindow {
Own<CreatorModal> Open(QuizStudio& studio);
}

}  // namespace Quelt::Creator
