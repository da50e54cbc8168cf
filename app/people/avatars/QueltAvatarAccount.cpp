#include "app/people/avatars/QueltAvatarAccount.h"

#include "app/entry/backend/ApiConnection.h"
#include "app/entry/rooms/Multiplayer.h"
#include "app/entry/session/UserData.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace {

struct AvatarMeData {
  std::optional<std::string> user_id, avatar;
  bool has_avatar = false;
  FIELDS(user_id, avatar, has_avatar)
};
struct AvatarMeReply {
  std::optional<AvatarMeData> data;
  FIELDS(data)
};

struct State {
  Task<bool> asking;
  std::optional<double> answered;
  int account = 0;  // rises with each sign-in: answers to an earlier one are late
};
PerRun<State> state;

UserData* Person() { return UserData::Instance.Get().Get(); }
bool SignedInNow() { return Person() && Person()->isLoggedIn && !Person()->token.empty(); }

// Somebody who comes back to the window may have made themselves a new avatar meanwhile.
class QueltAvatarFocusWatch final : public Component {
 public:
  static void Ensure() {
    if (Scenes::Kept().Find("QueltAvatarFocusWatch")) return;
    Scenes::Kept().Add("QueltAvatarFocusWatch").Add<QueltAvatarFocusWatch>();
  }
  void OnCreate() override { Application::Now().focusChanged.Listen(this, &QueltAvatarFocusWatch::OnFocus); }

 private:
  void OnFocus(bool focused) {
    if (focused) QueltAvatarAccount::RefreshIfOlderThan(QueltAvatarAccount::FocusRefreshSeconds).Forget();
  }
};

}  // namespace

void QueltAvatarAccount::SignedIn(const User& user) {
  if (!Person()) return;
  state->asking = {};
  ++state->account;
  state->answered.reset();
  Wear(Resolve(user.avatar.value_or("")), true);
  QueltAvatarFocusWatch::Ensure();
  Refresh().Forget();
}

std::string QueltAvatarAccount::Resolve(std::string_view stored) {
  std::string link = Text::Trim(stored);
  if (link.starts_with("https://") || link.starts_with("http://")) return link;
  if (!link.starts_with("/outputs/")) return "";
  if (!NirkFiles->empty()) return *NirkFiles + link;
  ApiConnection* backend = ApiConnection::Instance.Get().Get();
  return backend ? backend->Link(link) : "";
}

void QueltAvatarAccount::Wear(const std::string& wanted, bool force) {
  if (!Person()) return;
  std::string link = QueltAvatarDefaults::OrDefault(wanted);
  bool changed = link != Person()->avatarLink;
  if (!changed && !force) return;
  Person()->avatarLink = link;
  RoomClient& client = Multiplayer::Client();
  client.SetProperties(client.me(), {{"av", link}});
  if (changed) Changed.Get()(link);
}

// ---- asking

Task<bool> QueltAvatarAccount::Refresh() {
  if (!state->asking || state->asking.Done()) state->asking = Ask(state->account);
  return state->asking;
}

Task<bool> QueltAvatarAccount::RefreshIfOlderThan(double seconds) {
  if (state->asking && !state->asking.Done()) co_return co_await state->asking;
  if (state->answered && Clock::RealTime() - *state->answered < seconds) co_return true;
  co_return co_await Refresh();
}

Task<> QueltAvatarAccount::WaitForFresh(double oldest, double patience) {
  Task<bool> answer = RefreshIfOlderThan(oldest);
  for (double end = Clock::RealTime() + patience; !answer.Done() && Clock::RealTime() < end;) co_await NextFrame();
}

Task<bool> QueltAvatarAccount::Ask(int account) {
  ApiConnection* backend = ApiConnection::Instance.Get().Get();
  if (!backend || !SignedInNow()) co_return false;
  Reading<AvatarMeReply> reply = co_await backend->ApiGet<AvatarMeReply>(std::string(MePath), Person()->token, 15);
  if (account != state->account || !SignedInNow()) co_return false;
  if (!reply) {
    Log::Warning("[QueltAvatarAccount] Could not read the avatar: " + reply.why);
    co_return false;
  }
  if (!reply->data) co_return false;
  state->answered = Clock::RealTime();
  Wear(reply->data->has_avatar ? Resolve(reply->data->avatar.value_or("")) : "");
  co_return true;
}
