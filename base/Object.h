#pragma once
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <type_traits>
#include <utility>

#include "base/Log.h"
#include "base/Pool.h"

class Object;

// The part of an object that outlives it, so that a Ref can tell that the object has ended.
struct Life {
  Object* object;
  uint32_t rememberers = 1;  // the object itself is one
  bool ended = false;
  Life* copy = nullptr;  // while its tree is copied: the life of its copy

  static Life* Begin(Object* object);
  void Forget();
};

// Whatever others can outlive: nodes, components, commands of a script. `Own` shares it, `Ref` remembers it;
// nothing else is kept past the current call. Belongs to the main thread.
class Object {
 public:
  Object() = default;
  Object(const Object& other);
  Object& operator=(const Object&) { return *this; }
  virtual ~Object();

  // Ended objects can still be in memory, for calls that are under way.
  bool Ended() const { return ended_; }
  // From now on every Ref to it reads as none.
  void End();

  Life& life() const;
  uint32_t owners() const { return owners_; }
  bool owned() const { return owners_ > 0; }
  void AddOwner() const { ++owners_; }
  void RemoveOwner() const {
    if (--owners_ == 0) delete this;
  }

  static void* operator new(size_t size) { return Pool::Take(size); }
  static void* operator new(size_t, void* where) { return where; }
  static void operator delete(void* memory, size_t size) { Pool::Give(memory, size); }

 private:
  mutable Life* life_ = nullptr;
  mutable uint32_t owners_ = 0;
  bool ended_ = false;
};

// While one of these lives, copied objects take the lives prepared for them, and copied `Ref`s and `Action`s
// that pointed into the copied tree point into its copy.
struct Copying {
  static inline constinit thread_local bool active = false;
  Copying() { active = true; }
  ~Copying() { active = false; }
};

// Shares an object: it stays in memory as long as anybody owns it.
template <class T>
class Own {
 public:
  Own() = default;
  Own(std::nullptr_t) {}
  explicit Own(T* object) : object_(object) { Take(); }
  explicit Own(T& object) : object_(&object) { Take(); }
  Own(const Own& other) : object_(other.object_) { Take(); }
  Own(Own&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  template <std::derived_from<T> U>
  Own(const Own<U>& other) : object_(other.Get()) {
    Take();
  }
  ~Own() { Drop(); }
  Own& operator=(Own other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }

  T* Get() const { return object_; }
  T* operator->() const { return object_; }
  T& operator*() const { return *object_; }
  explicit operator bool() const { return object_; }
  bool operator==(const Own&) const = default;
  bool operator==(const T* other) const { return object_ == other; }

 private:
  void Take() {
    if (object_) object_->AddOwner();
  }
  void Drop() {
    if (object_) std::exchange(object_, nullptr)->RemoveOwner();
  }
  T* object_ = nullptr;
};

template <class T, class... Args>
Own<T> Make(Args&&... args) {
  return Own<T>(new T(std::forward<Args>(args)...));
}

// Remembers an object without keeping it: reads as none once the object has ended.
template <class T>
class Ref {
 public:
  Ref() = default;
  Ref(std::nullptr_t) {}
  Ref(T* object) : object_(object), life_(object ? &object->life() : nullptr) { Remember(); }
  Ref(T& object) : Ref(&object) {}
  template <std::derived_from<T> U>
  Ref(const Own<U>& object) : Ref(object.Get()) {}
  Ref(const Ref& other) : object_(other.object_), life_(other.life_) {
    if (Copying::active && life_ && life_->copy) [[unlikely]]
      TurnToCopy();
    Remember();
  }
  Ref(Ref&& other) noexcept
      : object_(std::exchange(other.object_, nullptr)), life_(std::exchange(other.life_, nullptr)) {}
  template <std::derived_from<T> U>
    requires(!std::same_as<U, T>)
  Ref(const Ref<U>& other) : Ref(static_cast<T*>(other.Get())) {}
  ~Ref() {
    if (life_) life_->Forget();
  }
  Ref& operator=(Ref other) noexcept {
    std::swap(object_, other.object_);
    std::swap(life_, other.life_);
    return *this;
  }

  T* Get() const { return life_ && !life_->ended ? object_ : nullptr; }
  T* operator->() const {
    T* object = Get();
    Expect(object, "A reference was used whose object has ended or was never set");
    return object;
  }
  T& operator*() const { return *operator->(); }
  explicit operator bool() const { return Get(); }
  bool operator==(const Ref& other) const { return Get() == other.Get(); }
  bool operator==(const T* other) const { return Get() == other; }
  bool operator==(std::nullptr_t) const { return !Get(); }

 private:
  void Remember() {
    if (life_) ++life_->rememberers;
  }
  void TurnToCopy() {
    auto offset = reinterpret_cast<char*>(object_) - reinterpret_cast<char*>(life_->object);
    object_ = reinterpret_cast<T*>(reinterpret_cast<char*>(life_->copy->object) + offset);
    life_ = life_->copy;
  }
  T* object_ = nullptr;
  Life* life_ = nullptr;
};

// State that starts afresh in a copy, or can't be copied.
template <class T>
class Live {
 public:
  Live() = default;
  Live(T value) : value_(std::move(value)) {}
  Live(const Live&) {}
  Live& operator=(const Live& other) {
    value_ = other.value_;
    return *this;
  }
  Live& operator=(T value) {
    value_ = std::move(value);
    return *this;
  }
  operator T&() { return value_; }
  operator const T&() const { return value_; }
  T& operator*() { return value_; }
  const T& operator*() const { return value_; }
  T* operator->() { return &value_; }
  const T* operator->() const { return &value_; }

 private:
  T value_{};
};
