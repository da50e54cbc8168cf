#pragma once
#include "base/Object.h"
#include "base/PerRun.h"

// The one object of its kind, or none: `static inline Only<SceneMaker> Instance`. Forgotten with each run.
template <class T>
class Only {
 public:
  T* Get() const { return object_->Get(); }
  T* operator->() const { return object_->operator->(); }
  T& operator*() const { return *object_->operator->(); }
  explicit operator bool() const { return Get(); }
  bool operator==(const T* other) const { return Get() == other; }
  Only& operator=(T* object) {
    object_ = Ref<T>(object);
    return *this;
  }
  Only& operator=(T& object) { return *this = &object; }

 private:
  mutable PerRun<Ref<T>> object_;
};
