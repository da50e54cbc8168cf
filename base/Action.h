#pragma once
#include <cstring>
#include <new>

#include "base/Object.h"

// A callback kept for later: an object with one of its methods, or with a lambda that works on it.
// Does nothing once its object has ended. `{this, &Editor::Undo}` or `{this, [this, id] { ... }}`.
template <class... Args>
class Action {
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
  Action(const Action& other) : life_(other.life_), self_(other.self_), kind_(other.kind_) {
    if (!kind_) return;
    kind_->copy(Reserve(), other.Store());
    if (Copying::active && life_ && life_->copy) [[unlikely]]
      TurnToCopy();
    if (life_) ++life_->rememberers;
  }
  Action(Action&& other) noexcept
      : life_(std::exchange(other.life_, nullptr)), self_(other.self_), kind_(std::exchange(other.kind_, nullptr)) {
    std::memcpy(room_, other.room_, sizeof room_);  // closures that live here are trivially movable
  }
  ~Action() {
    if (kind_) {
      kind_->destroy(Store());
      if (kind_->size > sizeof room_) Pool::Give(Store(), kind_->size);
    }
    if (life_) life_->Forget();
  }
  Action& operator=(Action other) noexcept {
    this->~Action();
    return *new (this) Action(std::move(other));
  }

  explicit operator bool() const { return kind_ && !(life_ && life_->ended); }
  void operator()(Args... args) const {
    if (*this) kind_->call(Store(), std::forward<Args>(args)...);
  }
  // The same method of the same object; two lambdas are never the same.
  bool operator==(const Action& other) const {
    return kind_ == other.kind_ && life_ == other.life_ &&
           (!kind_ || (kind_->comparable && std::memcmp(room_, other.room_, kind_->size) == 0));
  }
  const Life* owner() const { return life_; }  // none: it belongs to no object
  // Whether another one can be equal to it.
  bool CanRecur() const { return kind_ && kind_->comparable; }
  // Whether, in a tree that is being copied, its object is copied along.
  bool MovesAlong() const { return life_ && life_->copy; }

 private:
  struct Kind {
    void (*call)(void*, Args...);
    void (*copy)(void*, const void*);
    void (*destroy)(void*);
    size_t size;
    bool comparable;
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
  static constexpr Kind KindOf{
      [](void* store, Args... args) { (*static_cast<F*>(store))(std::forward<Args>(args)...); },
      [](void* to, const void* from) { new (to) F(*static_cast<const F*>(from)); },
      [](void* store) { static_cast<F*>(store)->~F(); },
      // A function that can't be moved byte by byte is kept outside of the action, whatever its size.
      std::is_trivially_copyable_v<F> ? sizeof(F) : std::max(sizeof(F), sizeof(void*) * 3 + 1),
      IsMethod<F> || std::is_function_v<std::remove_pointer_t<F>>};

  template <class T, class F>
  void Keep(T* object, F function) {
    static_assert(alignof(F) <= alignof(void*));
    if constexpr (!std::same_as<T, Object>) static_assert(std::derived_from<T, Object>, "Callbacks belong to objects");
    if (object) {
      life_ = &static_cast<const Object*>(object)->life();
      ++life_->rememberers;
      self_ = object;
    }
    kind_ = &KindOf<F>;
    new (Reserve()) F(std::move(function));
  }
  void* Reserve() {
    if (kind_->size <= sizeof room_) return room_;
    void* memory = Pool::Take(kind_->size);
    std::memcpy(room_, &memory, sizeof memory);
    return memory;
  }
  void* Store() const {
    if (kind_->size <= sizeof room_) return const_cast<std::byte*>(room_);
    void* memory;
    std::memcpy(&memory, room_, sizeof memory);
    return memory;
  }
  // The closure holds the address of its object, as `this` or in a method: the copy's takes that place.
  void TurnToCopy() {
    auto distance = reinterpret_cast<char*>(life_->copy->object) - reinterpret_cast<char*>(life_->object);
    char* store = static_cast<char*>(Store());
    for (size_t at = 0; at + sizeof(void*) <= kind_->size; at += sizeof(void*)) {
      char* word;
      std::memcpy(&word, store + at, sizeof word);
      if (word != self_ && word != reinterpret_cast<char*>(life_->object)) continue;
      word += distance;
      std::memcpy(store + at, &word, sizeof word);
    }
    self_ = static_cast<char*>(self_) + distance;
    life_ = life_->copy;
  }

  Life* life_ = nullptr;
  void* self_ = nullptr;
  const Kind* kind_ = nullptr;
  alignas(void*) std::byte room_[sizeof(void*) * 3] = {};
};
