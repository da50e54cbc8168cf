#pragma once
#include "base/PerRun.h"

// What this device remembers of whoever is signed in. On a shared device the next person finds none of it, and each
// finds their own again.
namespace PersonMemory {

// The id of the account that is signed in, or "anon".
std::string Who();

// For good, as Settings does: "quelt.kit.seen" of account 7 is kept as "quelt.kit.seen.7".
std::string Key(std::string_view key);
std::string Text(std::string_view key, std::string_view fallback = {});
int32_t Int(std::string_view key, int32_t fallback = 0);
float Float(std::string_view key, float fallback = 0);
void SetText(std::string_view key, std::string_view value);  // on the disk when it returns, as are the others
void SetInt(std::string_view key, int32_t value);
void SetFloat(std::string_view key, float value);
void Remove(std::string_view key);

// A new number whenever somebody signs in or out.
int Visit();
void EndVisit();

}  // namespace PersonMemory

// State that lasts as long as one person stays signed in: `static inline PerPerson<std::set<std::string>> hintsSeen;`
template <class T>
class PerPerson {
 public:
  T& Get() {
    Held& held = held_;
    if (const int visit = PersonMemory::Visit(); held.visit != visit) held = {visit, T()};
    return held.value;
  }
  T& operator*() { return Get(); }
  T* operator->() { return &Get(); }

 private:
  struct Held {
    int visit = -1;
    T value;
  };
  PerRun<Held> held_;
};
