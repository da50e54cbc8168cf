/*
 * Keeps track of whether the tour was seen on each kind of device, in the user's record and, until
 * the backend has confirmed it, in Settings. MarkDone writes both and starts Send, which removes
 * the pending note on success. SignedIn takes over the backend's values and sends again what is
 * still pending. IsDone lets a pending note outrank the backend's value.
 */
#include "app/backend/client/QueltTutorialAccount.h"

#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/records/Accounts.h"
#include "app/backend/session/UserData.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/Log.h"
#include "base/data/Settings.h"

namespace Quelt::Tutorial {

namespace {

struct TutorialFlags {
  bool success = false;
  std::optional<int> tutorial_pc, tutorial_mobile, tutorial_vr;
  FIELDS(success, tutorial_pc, tutorial_mobile, tutorial_vr)
};

// Points into the record of whoever is signed in now, so it shouldn't be kept across a wait.
int* ValueOf(TutorialPlatform platform) {
  UserData* user = UserData::Instance.Get();
  if (!user) return nullptr;
  return platform == TutorialPlatform::Headset  ? &user->tutorialVr
         : platform == TutorialPlatform::Mobile ? &user->tutorialMobile
                                                : &user->tutorialPc;
}

// Without a value the known one stays, so a reply that omits a platform changes nothing for it.
void Take(TutorialPlatform platform, std::optional<int> value) {
  if (int* known = ValueOf(platform); known && value) *known = *value;
}

Task<> Send(TutorialPlatform platform, bool done) {
  const UserData* user = UserData::Instance.Get();
  if (!user || user->token.empty()) co_return;
  // Somebody else may be signed in when the answer comes.
  const std::string key = QueltTutorialAccount::PendingKey(platform), id = user->id;
  // Names just the one platform, for example {"tutorial_vr": 1}.
  const std::map<std::string, int> flag{{std::string(QueltTutorialAccount::FlagName(platform)), done ? 1 : 0}};
  const auto reply = co_await QueltCreatorApi::Post<TutorialFlags>(QueltTutorialAccount::Endpoint, flag);
  if (!reply || !reply->success) {
    Log::Warning(reply ? "[QueltTutorialAccount] The server did not take the tour flag; kept for later."
                       : "[QueltTutorialAccount] Could not save the tour flag, kept for later: " + reply.why);
    co_return;
  }
  // The note may have changed during the wait. If 1 was sent and MarkDone has since stored 0, the
  // note stays, because this answer doesn't confirm it.
  if (Settings::Int(key, -1) == (done ? 1 : 0)) Settings::Remove(key);
  Settings::Save();
  // The note above belongs to the sender by its key and may go whoever is signed in, but the
  // values below would land in another person's record.
  if (!UserData::Instance || UserData::Instance->id != id) co_return;
  Take(TutorialPlatform::Pc, reply->tutorial_pc);
  Take(TutorialPlatform::Mobile, reply->tutorial_mobile);
  Take(TutorialPlatform::Headset, reply->tutorial_vr);
}

}  // namespace

TutorialPlatform QueltTutorialAccount::Current() {
  // The headset is asked about first, so a device that also counts as mobile is still a headset.
  return DeviceManager::IsHeadset()  ? TutorialPlatform::Headset
         : DeviceManager::IsMobile() ? TutorialPlatform::Mobile
                                     : TutorialPlatform::Pc;
}

std::string_view QueltTutorialAccount::FlagName(TutorialPlatform platform) {
  return platform == TutorialPlatform::Headset  ? "tutorial_vr"
         : platform == TutorialPlatform::Mobile ? "tutorial_mobile"
                                                : "tutorial_pc";
}

std::string QueltTutorialAccount::PendingKey(TutorialPlatform platform) {
  const std::string id = UserData::Instance ? UserData::Instance->id : "";
  // The id keeps people who share a device apart: for id 42 on a computer it is
  // "QUELT.Tutorial.Pending.42.tutorial_pc".
  return std::string(KeyPrefix) + "Pending." + id + "." + std::string(FlagName(platform));
}

int QueltTutorialAccount::ServerValue(TutorialPlatform platform) {
  const int* value = ValueOf(platform);
  return value ? *value : -1;
}

bool QueltTutorialAccount::IsDone(TutorialPlatform platform) {
  const int pending = Settings::Int(PendingKey(platform), -1);
  // A pending 0 means not done even if the backend still says 1. Not known, -1, counts as not done
  // too, so ShouldOffer then offers the tour.
  return (pending < 0 ? ServerValue(platform) : pending) == 1;
}

bool QueltTutorialAccount::ShouldOffer() {
  const UserData* user = UserData::Instance.Get();
  return user && user->isLoggedIn && !user->id.empty() && !IsDone(Current());
}

void QueltTutorialAccount::MarkDone(TutorialPlatform platform, bool done) {
  Take(platform, done ? 1 : 0);
  // Stored before sending, so the choice outlasts a failed request or the program's end.
  Settings::SetInt(PendingKey(platform), done ? 1 : 0);
  Settings::Save();
  Send(platform, done).Forget();
}

void QueltTutorialAccount::SignedIn(const User& user) {
  // UserData must already hold this user, since Take and PendingKey go by it and not by the
  // argument. A missing flag becomes -1, so no older value stays behind.
  Take(TutorialPlatform::Pc, user.tutorial_pc.value_or(-1));
  Take(TutorialPlatform::Mobile, user.tutorial_mobile.value_or(-1));
  Take(TutorialPlatform::Headset, user.tutorial_vr.value_or(-1));
  for (const TutorialPlatform platform : {TutorialPlatform::Pc, TutorialPlatform::Mobile, TutorialPlatform::Headset}) {
    const int pending = Settings::Int(PendingKey(platform), -1);
    if (pending >= 0) Send(platform, pending == 1).Forget();
  }
}

}  // namespace Quelt::Tutorial
