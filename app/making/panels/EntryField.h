#pragma once
#include "base/Event.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

// For a field with a button that sets or adds what is typed there. It counts as soon as people go on, by Enter, by that
// button or by closing the window. Answers what the button does: nothing more than that.
inline Action<> EntersWhenLeft(TextField& field, const Action<>& enter) {
  const auto entered = std::make_shared<bool>(false);
  field.changed.Listen(Action<const std::string&>(&field, [entered](const std::string&) { *entered = false; }));
  field.ended.Listen(Action<const std::string&>(&field, [&field, entered, enter](const std::string& typed) {
    if (!field.altered() || Text::IsBlank(typed)) return;
    *entered = true;
    enter();
  }));
  return {&field, [entered, enter] {
            if (!std::exchange(*entered, false)) enter();
          }};
}

}  // namespace Quelt::Creator
