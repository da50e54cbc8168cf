#pragma once
#include <memory>

#include "app/interface/focus/EditMode.h"

// `Editing editing;` `editing = true;`: the person of a test edits the space. The program may still ask for it while it
// ends, after the test's own members.
class Editing {
 public:
  explicit Editing(bool on = false) : on_(std::make_shared<bool>(on)) {
    EditMode::editors->Add([on = on_] { return *on; });
  }
  Editing& operator=(bool on) {
    *on_ = on;
    return *this;
  }
  operator bool() const { return *on_; }

 private:
  std::shared_ptr<bool> on_;
};
