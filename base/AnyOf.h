#pragma once
#include "base/Event.h"

// A question that several may answer: it is true when one of them says yes. An answer ends with its object.
// `PerRun<AnyOf<>> covered;` `covered->Add(&FilmWindow::IsOpen);` `if ((*covered)()) ...`
template <class... Args>
class AnyOf {
 public:
  template <class F>
  void Add(F answer) {
    asked_.Listen(Action<bool&, Args...>([answer](bool& yes, Args... args) { yes = yes || answer(args...); }));
  }
  template <class T, class Result>
  void Add(T* object, Result (T::*answer)(Args...) const) {
    Action<bool&, Args...> ask(object,
                               [object, answer](bool& yes, Args... args) { yes = yes || (object->*answer)(args...); });
    asked_.Listen(std::move(ask));
  }
  bool operator()(Args... args) {
    bool yes = false;
    asked_(yes, args...);
    return yes;
  }

 private:
  Event<bool&, Args...> asked_;
};
