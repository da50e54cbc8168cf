/*
 * Stores the closures of actions and keeps count of the actions that remember an object's Life. A
 * closure that fits lies in room_ itself; a larger one lies in memory from Pool, and room_ holds
 * its address. Begin and the copy constructor count the action in, and End gives both the memory
 * and the count back.
 */
#include "base/Action.h"

AnyAction::AnyAction(const AnyAction& other) : life_(other.life_), self_(other.self_), kind_(other.kind_) {
  if (!kind_) return;
  if (kind_->copy)
    kind_->copy(Reserve(), Store(other));
  else
    std::memcpy(Reserve(), Store(other), kind_->size);
  if (Copying::active && life_ && life_->copy) [[unlikely]]
    TurnToCopy();
  // Counted last, since TurnToCopy may have changed life_, and End calls Forget on the one that is
  // stored then.
  if (life_) ++life_->rememberers;
}

void* AnyAction::Begin(const Kind& kind, const Object* object, const void* self) {
  if (object) {
    life_ = &object->life();
    ++life_->rememberers;
    self_ = self;
  }
  kind_ = &kind;
  return Reserve();
}

void AnyAction::End() {
  if (kind_) {
    if (kind_->destroy) kind_->destroy(Store(*this));
    if (kind_->size > sizeof room_) Pool::Give(Store(*this), kind_->size);
  }
  if (life_) life_->Forget();
}

bool AnyAction::operator==(const AnyAction& other) const {
  return kind_ == other.kind_ && life_ == other.life_ &&
         (!kind_ || (kind_->comparable && std::memcmp(room_, other.room_, kind_->size) == 0));
}

void* AnyAction::Reserve() {
  if (kind_->size <= sizeof room_) return room_;
  void* memory = Pool::Take(kind_->size);
  std::memcpy(room_, &memory, sizeof memory);
  return memory;
}

// The closure holds the address of its object, as `this` or in a method: the copy's takes that place.
void AnyAction::TurnToCopy() {
  auto distance = reinterpret_cast<char*>(life_->copy->object) - reinterpret_cast<char*>(life_->object);
  char* store = static_cast<char*>(Store(*this));
  for (size_t at = 0; at + sizeof(void*) <= kind_->size; at += sizeof(void*)) {
    const char* word;
    std::memcpy(&word, store + at, sizeof word);
    // The closure may hold the object under either address, as a base can lie elsewhere within it.
    // With the object at 1000 and its copy at 5000, a word 1000 becomes 5000, and one of 1016 in
    // self_ becomes 5016.
    if (word != self_ && word != reinterpret_cast<char*>(life_->object)) continue;
    word += distance;
    std::memcpy(store + at, &word, sizeof word);
  }
  self_ = static_cast<const char*>(self_) + distance;
  life_ = life_->copy;
}
