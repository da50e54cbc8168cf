#pragma once
#include <cstring>
#include <new>

#include "base/Object.h"

// What all actions have in common, whatever they are told: an object, and a closure that works on it.
class AnyAction {
 public:
  AnyAction() = default;
  AnyAction(std::nullptr_t) {}
  AnyAction(const AnyAction& other);
  AnyAction(AnyAction&& other) noexcept
      : life_(std::exchange(other.life_, nullptr)), self_(other.self_), kind_(std::exchange(other.kind_, nullptr)) {
    std::memcpy(room_, other.room_, sizeof room_);  // closures that live here are trivially movable
  }
  ~AnyAction() {
    if (kind_ || life_) End();
  }
  AnyAction& operator=(AnyAction other) noexcept {
    this->~AnyAction();
    return *new (this) AnyAction(std::move(other));
  }

  explicit operator bool() const { return kind_ && !(life_ && life_->ended); }
  // The same method of the same object; two lambdas are never the same.
  bool operator==(const AnyAction& other) const;
  const Life* owner() const { return life_; }  // none: it belongs to no object
  // Whether another one can be equal to it.
  bool CanRecur() const { return kind_ && kind_->comparable; }
  // Whether, in a tree that is being copied, its object is copied along.
  bool MovesAlong() const { return life_ && life_->copy; }

 protected:
  struct Kind {
    void (*copy)(void*, const void*);  // none: byte by byte
    void (*destroy)(void*);            // none: there is nothing to do
    size_t size;
    bool comparable;
  };
  // Returns the place for its closure. `self`: the object as the closure holds it.
  void* Begin(const Kind& kind, const Object* object, const void* self);
  static const Kind* kind(const AnyAction& action) { return action.kind_; }
  static void* Store(const AnyAction& action) {
    if (action.kind_->size <= sizeof action.room_) return const_cast<std::byte*>(action.room_);
    void* memory;
    std::memcpy(&memory, action.room_, sizeof memory);
    return memory;
  }

 private:
  void* Reserve();
  void End();
  void TurnToCopy();

  Life* life_ = nullptr;
  const void* self_ = nullptr;
  const Kind* kind_ = nullptr;
  alignas(void*) std::byte room_[sizeof(void*) * 3] = {};
};

// A callback kept for later: an object with one of its methods, or with a lambda that works on it.
// Does nothing once its object has ended. `{this, &Editor::Undo}` or `{this, [this, id] { ... }}`.
template <class... Args>
class Action : public AnyAction {
 public:
  Action() = default;
  Action(std::nullptr_t) {}
  template <class T, class U, class Result>
    requires std::derived_from<T, U>
  Action(T* object, Result (U::*method)(Args...)) {
    Keep(object, Method<U, Result (U::*)(Args...)>{object, method});
  }
  template <class T, class F>
    requires std::invocable<F&, Args...>
  Action(T* object, F function) {
    Keep(object, std::move(function));
  }
  // Bound to no object: for functions and for lambdas that capture values alone.
  template <class F>
    requires(std::invocable<F&, Args...> && !std::same_as<F, Action>)
  Action(F function) {
    Keep(static_cast<Object*>(nullptr), std::move(function));
  }

  void operator()(Args... args) const { Call(*this, std::forward<Args>(args)...); }
  // Of an action that was made as one of this type.
  static void Call(const AnyAction& action, Args... args) {
    if (action) static_cast<const Told*>(kind(action))->call(Store(action), std::forward<Args>(args)...);
  }

 private:
  struct Told : Kind {
    void (*call)(void*, Args...);
  };
  template <class U, class M>
  struct Method {
    U* object;
    M method;
    void operator()(Args... args) { (object->*method)(std::forward<Args>(args)...); }
  };
  template <class F>
  static constexpr bool IsMethod = false;
  template <class U, class M>
  static constexpr bool IsMethod<Method<U, M>> = true;

  template <class F>
  static constexpr Kind HowToKeep() {
    constexpr bool comparable = IsMethod<F> || std::is_function_v<std::remove_pointer_t<F>>;
    if constexpr (std::is_trivially_copyable_v<F>)
      return {nullptr, nullptr, sizeof(F), comparable};
    else  // can't be moved byte by byte: is kept outside of the action, whatever its size
      return {[](void* to, const void* from) { new (to) F(*static_cast<const F*>(from)); },
              [](void* store) { static_cast<F*>(store)->~F(); }, std::max(sizeof(F), sizeof(void*) * 3 + 1),
              comparable};
  }
  template <class F>
  static constexpr Told KindOf{
      HowToKeep<F>(), [](void* store, Args... args) { (*static_cast<F*>(store))(std::forward<Args>(args)...); }};

  template <class T, class F>
  void Keep(T* object, F function) {
    static_assert(alignof(F) <= alignof(void*));
    if constexpr (!std::same_as<T, Object>) static_assert(std::derived_from<T, Object>, "Callbacks belong to objects");
    new (Begin(KindOf<F>, object, object)) F(std::move(function));
  }
};
