#include "app/activity/flow/PersonValues.h"

#include <map>

#include "app/backend/session/PersonMemory.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Numbers.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

PerPerson<std::map<std::string, std::string>> lasts;  // by key

std::string KeyOf(const std::string& what, const std::string& id) { return PersonValues::Prefix + what + "." + id; }

void ShowAgain(bool in) {
  if (!in || *Net::Rejoined || lasts->empty()) return;
  RoomTable all;
  for (const auto& [key, value] : *lasts) all[key] = value;
  Net::SetInfo(Net::Me(), all);
}

}  // namespace

void PersonValues::Boot() { Net::InRoomChanged->Listen(Action<bool>(&ShowAgain)); }

void PersonValues::Forget() { lasts->clear(); }

bool PersonValues::IsOther(const RoomPlayer* who) { return who && who != Net::Me(); }

void PersonValues::Show(const std::string& what, const std::string& id, float value, bool lasting) {
  const std::string key = KeyOf(what, id), text = Numbers::Shortest(value);
  if (lasting) (*lasts)[key] = text;
  if (Net::Online() && Net::Info(Net::Me(), key) != text) Net::SetInfo(Net::Me(), key, text);
}

std::optional<float> PersonValues::Of(const RoomPlayer* who, const std::string& what, const std::string& id) {
  return Numbers::ParseFloat(std::string(Net::Info(who, KeyOf(what, id))));
}

}  // namespace Quelt::Creator
