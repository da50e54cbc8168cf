/*
 * Keeps the signed-in person's avatar link in step with the backend, and opens sessions for making
 * a new one. SignedIn wears the stored link at once and then asks; the window's focus and
 * WatchForChange lead to Ask too, whose answer goes through Resolve and Wear to the person's data,
 * the room and the listeners of Changed. Those who ask at the same time share one request, and a
 * count of sign-ins weeds out answers meant for an earlier one.
 */
#include "app/people/avatars/QueltAvatarAccount.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/UserData.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/network/Multiplayer.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace {

struct AvatarMeData {
  std::optional<std::string> user_id, avatar, image;
  bool has_avatar = false;
  FIELDS(user_id, avatar, has_avatar, image)
};
struct AvatarMeReply {
  std::optional<AvatarMeData> data;
  FIELDS(data)
};

struct StudioSessionAsk {
  std::map<std::string, std::string> user_metadata;
  FIELDS(user_metadata)
};
struct StudioLink {
  std::optional<std::string> studio_url;
  FIELDS(studio_url)
};
struct StudioSessionReply {  // some say it at the top, others in "data"
  std::optional<std::string> studio_url;
  std::optional<StudioLink> data;
  FIELDS(studio_url, data)
};

// The time in answered is set only by a reply with data. While it's empty, nothing counts as
// fresh.
struct State {
  Task<bool> asking;
  std::optional<double> answered;
  int account = 0;  // rises with each sign-in: answers to an earlier one are late
};
PerRun<State> state;

UserData* Person() { return UserData::Instance.Get(); }

// Somebody who comes back to the window may have made themselves a new avatar meanwhile.
class QueltAvatarFocusWatch final : public Component {
 public:
  static void Ensure() {
    // Looked up by name, so that a second sign-in adds no second watch.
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

bool QueltAvatarAccount::SignedInNow() { return Person() && Person()->isLoggedIn && !Person()->token.empty(); }
bool QueltAvatarAccount::IsWebLink(std::string_view url) {
  return url.starts_with("https://") || url.starts_with("http://");
}

void QueltAvatarAccount::SignedIn(const User& user) {
  if (!Person()) return;
  // The running request is dropped and the number raised before Refresh, which would otherwise
  // hand back the answer for the earlier account.
  state->asking = {};
  ++state->account;
  state->answered.reset();
  // Forced, as the room client has to get the link even if it's the same as before.
  Wear(Resolve(user.avatar.value_or("")), true);
  QueltAvatarFocusWatch::Ensure();
  Refresh().Forget();
}

std::string QueltAvatarAccount::Resolve(std::string_view stored) {
  std::string link = Text::Trim(stored);
  if (IsWebLink(link)) return link;
  // Anything else gives an empty text, which Wear passes on to OrDefault.
  if (!link.starts_with("/outputs/")) return "";
  if (!NirkFiles->empty()) return *NirkFiles + link;
  ApiConnection* backend = ApiConnection::Instance.Get();
  return backend ? backend->Link(link) : "";
}

void QueltAvatarAccount::Wear(const std::string& wanted, bool force) {
  if (!Person()) return;
  std::string link = QueltAvatarDefaults::OrDefault(wanted);
  bool changed = link != Person()->avatarLink;
  // With force and an unchanged link, the room is told again but Changed stays silent.
  if (!changed && !force) return;
  Person()->avatarLink = link;
  RoomClient& client = Multiplayer::Client();
  client.SetProperties(client.me(), {{"av", link}});
  if (changed) Changed.Get()(link);
}

// ---- asking

Task<bool> QueltAvatarAccount::Refresh() {
  // Who asks while a request is running gets that same task, not a second request.
  if (!state->asking || state->asking.Done()) state->asking = Ask(state->account);
  return state->asking;
}

Task<bool> QueltAvatarAccount::RefreshIfOlderThan(double seconds) {
  if (state->asking && !state->asking.Done()) co_return co_await state->asking;
  // True without a new request if the last answer is young enough: one from 20 seconds ago will do
  // where seconds is 30.
  if (state->answered && Clock::RealTime() - *state->answered < seconds) co_return true;
  co_return co_await Refresh();
}

Task<> QueltAvatarAccount::WaitForFresh(double oldest, double patience) {
  Task<bool> answer = RefreshIfOlderThan(oldest);
  // Ends with the answer or when patience runs out, whichever comes first, and doesn't tell which.
  for (double end = Clock::RealTime() + patience; !answer.Done() && Clock::RealTime() < end;) co_await NextFrame();
}

Task<bool> QueltAvatarAccount::Ask(int account) {
  if (!SignedInNow()) co_return false;
  Reading<AvatarMeReply> reply = co_await QueltCreatorApi::Get<AvatarMeReply>(std::string(MePath), 15);
  // Somebody else may have signed in during the wait, or the person signed out; the old answer
  // must not dress them.
  if (account != state->account || !SignedInNow()) co_return false;
  if (!reply) {
    Log::Warning("[QueltAvatarAccount] Could not read the avatar: " + reply.why);
    co_return false;
  }
  if (!reply->data) co_return false;
  // A failed reply leaves this time as it was, so that the next refresh doesn't take the failure
  // for an answer.
  state->answered = Clock::RealTime();
  if (!reply->data->image.value_or("").empty()) Person()->image = *reply->data->image;  // who changes, changes both
  Wear(reply->data->has_avatar ? Resolve(reply->data->avatar.value_or("")) : "");
  co_return true;
}

// ---- making a new one

std::string QueltAvatarAccount::Platform() {
  if (DeviceManager::IsHeadset()) return "vr";
  return DeviceManager::IsMobile() ? "mobile" : "pc";
}

Task<> QueltAvatarAccount::OpenStudioSession(Action<const std::string&> ready, Action<const std::string&> failed) {
  if (!SignedInNow()) {
    failed("not signed in");
    co_return;
  }
  StudioSessionAsk ask{{{"source", "unity"}, {"platform", Platform()}}};
  Reading<StudioSessionReply> reply = co_await QueltCreatorApi::Post<StudioSessionReply>(std::string(SessionPath), ask);
  if (!reply) {
    failed(reply.why);
    co_return;
  }
  std::string link = reply->studio_url.value_or("");
  // The link at the top wins; the one in "data" counts only where that is missing or empty.
  if (link.empty() && reply->data) link = reply->data->studio_url.value_or("");
  IsWebLink(link) ? ready(link) : failed("the session came back without a studio link");
}

// Asks again and again until the link differs from before, the time is up, another sign-in comes
// or the connection is gone. Then done is called once, with true only for a change.
Task<> QueltAvatarAccount::WatchForChange(std::string before, double seconds, Action<bool> done) {
  const int account = state->account;
  bool changed = false;
  for (double end = Clock::RealTime() + seconds;
       ApiConnection::Instance.Get() && Clock::RealTime() < end && account == state->account && !changed;) {
    co_await Refresh();
    // The account is compared again, as a sign-in during the request can change the link without a
    // new avatar having been made.
    changed = account == state->account && Person() && Person()->avatarLink != before;
    if (!changed) co_await RealSeconds(PollSeconds);
  }
  done(changed);
}
