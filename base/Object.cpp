/*
 * Ties an object to its Life, which is made when first asked for and stays in memory until the
 * last rememberer lets go.
 */
#include "base/Object.h"

Life* Life::Begin(Object* object) { return new (Pool::Take(sizeof(Life))) Life{object}; }

void Life::Forget() {
  if (--rememberers == 0) Pool::Give(this, sizeof(Life));
}

Object::Object(const Object& other) {
  if (Copying::active && other.life_ && other.life_->copy) life_ = other.life_->copy;
}

Object::~Object() {
  if (!life_) return;
  life_->ended = true;
  life_->Forget();
}

void Object::End() {
  ended_ = true;
  if (life_) life_->ended = true;
}

Life& Object::life() const {
  if (!life_) {
    life_ = Life::Begin(const_cast<Object*>(this));
    // The object may have ended before anybody asked for its life.
    life_->ended = ended_;
  }
  return *life_;
}
