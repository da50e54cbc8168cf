/*
 * Keeps a person's numbers as text under that person's room info: this device writes only for its
 * own player, but reads those of others too.
 */
#include "app/activity/flow/PersonValues.h"

#include "app/network/hub/QueltCreatorNet.h"
#include "base/Numbers.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {
// "photos" and "cat" give "pv.photos.cat".
std::string KeyOf(const std::string& what, const std::string& id) { return PersonValues::Prefix + what + "." + id; }
}  // namespace

bool PersonValues::IsOther(const RoomPlayer* who) { return who && who != Net::Me(); }

void PersonValues::Show(const std::string& what, const std::string& id, float value) {
  const std::string key = KeyOf(what, id), text = Numbers::Shortest(value);
  // A number that is already shown is not set again.
  if (Net::Info(Net::Me(), key) != text) Net::SetInfo(Net::Me(), key, text);
}

std::optional<float> PersonValues::Of(const RoomPlayer* who, const std::string& what, const std::string& id) {
  return Numbers::ParseFloat(std::string(Net::Info(who ? who : Net::Me(), KeyOf(what, id))));
}

}  // namespace Quelt::Creator
