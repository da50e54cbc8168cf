/*
 * Puts the signed-in person's id behind each settings key, so that one key leads to separate
 * values for separate people. Visit() counts changes of person, and PerPerson compares that count
 * with the one it holds to know when to start afresh.
 */
#include "app/backend/session/PersonMemory.h"

#include "app/backend/session/UserData.h"
#include "base/data/Settings.h"

namespace PersonMemory {

namespace {

struct Last {
  // Starts empty, which equals nobody being signed in: a first Visit() without a person returns 0.
  std::string who;
  int visit = 0;
};
PerRun<Last> visits;

}  // namespace

std::string Who() {
  const UserData* person = UserData::Instance.Get();
  return person && !person->id.empty() ? person->id : "anon";
}

std::string Key(std::string_view key) { return std::string(key) + "." + Who(); }

std::string Text(std::string_view key, std::string_view fallback) { return Settings::Text(Key(key), fallback); }
int32_t Int(std::string_view key, int32_t fallback) { return Settings::Int(Key(key), fallback); }
float Float(std::string_view key, float fallback) { return Settings::Float(Key(key), fallback); }

void SetText(std::string_view key, std::string_view value) {
  Settings::SetText(Key(key), value);
  Settings::Save();
}

void SetInt(std::string_view key, int32_t value) {
  Settings::SetInt(Key(key), value);
  Settings::Save();
}

void SetFloat(std::string_view key, float value) {
  Settings::SetFloat(Key(key), value);
  Settings::Save();
}

void Remove(std::string_view key) {
  Settings::Remove(Key(key));
  Settings::Save();
}

// A change is noticed only when this is called: if somebody leaves and returns between two calls,
// the number stays. EndVisit() raises it in any case.
int Visit() {
  Last& last = *visits;
  const UserData* person = UserData::Instance.Get();
  const std::string_view who = person ? std::string_view(person->id) : std::string_view();
  if (last.who != who) {
    last.who = who;
    ++last.visit;
  }
  return last.visit;
}

void EndVisit() { ++visits->visit; }

}  // namespace PersonMemory
