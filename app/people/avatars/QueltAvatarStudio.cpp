#include "app/people/avatars/QueltAvatarStudio.h"

#include "app/backend/session/UserData.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/people/avatars/QueltAvatarAccount.h"
#include "base/Log.h"
#include "engine/scene/System.h"

using namespace Quelt::UI;

namespace {

void Fail(const std::string& why) {
  Log::Warning("[QueltAvatarStudio] " + why);
  QueltToasts::ShowKey("avatar.studio.failed", ToastKind::Warning);
}

void Show(const std::string& link) {
  if (!System::OpenLink(link)) return Fail("no browser");
  QueltToasts::ShowKey("avatar.studio.open", ToastKind::Info, 6);
  QueltAvatarAccount::WatchForChange(UserData::Instance->avatarLink, QueltAvatarStudio::WatchSeconds,
                                     Action<bool>([](bool changed) {
                                       if (changed) QueltToasts::ShowKey("avatar.studio.changed", ToastKind::Success);
                                     }))
      .Forget();
}

}  // namespace

void QueltAvatarStudio::Open() {
  if (!QueltAvatarAccount::SignedInNow()) return QueltToasts::ShowKey("web.mustSignIn", ToastKind::Warning);
  QueltAvatarAccount::OpenStudioSession(Action<const std::string&>(&Show), Action<const std::string&>(&Fail)).Forget();
}
