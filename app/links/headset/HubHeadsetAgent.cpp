/*
 * Asks the hub service for JSON orders a few times a second, carries each out by its kind, and
 * once a second hands back a JSON picture of the headset's state. OnFrame drives Poll, which feeds
 * Handle and then refreshes the overlay and the status. Orders that take time, such as a scene
 * search or joining, don't answer through Handle's result. Their outcome is kept in fields like
 * scenes_ and notLed_, or by the LoginManager, and reaches the trainer with a later status.
 */
#include "app/links/headset/HubHeadsetAgent.h"

#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/records/Spaces.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/UserData.h"
#include "app/home/start/LoginManager.h"
#include "app/home/start/StartScreen.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltGraphicsTier.h"
#include "app/making/sharing/DeepLinkRouter.h"
#include "app/network/Multiplayer.h"
#include "app/network/UnsavedWork.h"
#include "app/network/VirtualWorldManager.h"
#include "app/people/headset/QueltXRSession.h"
#include "base/Text.h"
#include "base/data/Settings.h"
#include "base/words/SearchText.h"
#include "engine/headset/Headset.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "headsets/worn/HubBridge.h"

using Quelt::HeadsetHub::HubBridge;

namespace {

// A member that may be missing or null, which is none. `bad` if it can't be read as this sort.
template <class T>
std::optional<T> Read(const Json& order, std::string_view key, std::optional<T> (*as)(const Json&), bool& bad) {
  // `bad` is raised here but never lowered, so a caller can read several members with one flag and
  // test it once at the end.
  const Json& value = PartOf(order, key);
  if (value.is_null()) return std::nullopt;
  std::optional<T> read = as(value);
  bad = bad || !read;
  return read;
}

// Clamped before the cast, so that a huge number can't wrap round to a plausible one: 4294967297
// would be cut to 1, but becomes 2147483647.
int AsInt(std::optional<int64_t> value, int usual) {
  return static_cast<int>(std::clamp<int64_t>(value.value_or(usual), INT32_MIN, INT32_MAX));
}

}  // namespace

// Does nothing while an agent exists. Whoever provides the service must have set it by now, since
// this isn't tried again from here.
void HubHeadsetAgent::Boot() {
  if (Instance.Get()) return;
  if (!HubBridge::Service) {
    return Log::Warning("[HeadsetHub] The hub service is not in this build: none runs on this device");
  }
  Scenes::Kept().Add("QUELT Headset Hub").Add<HubHeadsetAgent>();
}

void HubHeadsetAgent::OnCreate() {
  Instance = this;
  HubBridge::Service->start();
  overlay_ = node().Add<HubOverlay>();
  cast_ = node().Add<HubCastSource>();
  cast_->overlay = overlay_;
  measuredFrom_ = Clock::RealTime();
  DeepLinkRouter::NotLed->Listen(Action<const std::string&>(this, [this](const std::string& why) { notLed_ = why; }));
}

// The rate is an average over at least one second: 90 frames in 1.25 s give 72. The next poll is
// counted from now, not from when this one was due, so a long stall isn't followed by a burst of
// polls.
void HubHeadsetAgent::OnFrame() {
  const double now = Clock::RealTime();
  ++frames_;
  if (now - measuredFrom_ >= 1) {
    rate_ = frames_ / (now - measuredFrom_);
    frames_ = 0;
    measuredFrom_ = now;
  }
  if (now < nextPoll_ || !HubBridge::Service) return;
  nextPoll_ = now + PollInterval;
  Poll(now);
}

// Takes at most four orders, so that a long queue can't hold up a frame; what is left waits for
// the next poll. An order with a value of the wrong sort ends this poll at once, before the
// overlay and the status are refreshed.
void HubHeadsetAgent::Poll(double now) {
  HubBridge& service = *HubBridge::Service;
  for (int i = 0; i < OrdersPerPoll; ++i) {
    const std::optional<std::string> order = service.poll();
    if (!order || order->empty()) break;
    if (!Handle(*order)) return;
  }
  overlay_->SetPairingCode(service.pairingCode(), service.pairingFor());
  overlay_->SetWatched(service.watchers() > 0);
  if (now < nextStatus_) return;
  nextStatus_ = now + StatusInterval;
  service.reportStatus(StatusJson());
}

// Text that isn't a JSON object, and kinds not listed here, are passed over with true, so the poll
// goes on to the next order. An order with a value of the wrong sort changes nothing but notLed_.
bool HubHeadsetAgent::Handle(std::string_view text) {
  const Reading<Json> read = ReadJson(text);
  if (!read || !read->is_object()) return true;
  const Json& order = *read;
  const std::string kind = TextOf(order, "t");
  notLed_.reset();  // it was about the order before: this one may well be followed
  bool bad = false;
  if (kind == "quelt.quality") {
    const auto level = Read(order, "level", &AsWhole, bad);
    const int preset = AsInt(level, QueltGraphicsTier::Auto);
    // A level outside the known presets is ignored, but isn't a value of the wrong sort, so the
    // result is still true.
    if (!bad && preset >= QueltGraphicsTier::Auto && preset <= QueltGraphicsTier::High) QueltGraphicsTier::Set(preset);
  } else if (kind == "quelt.recenter") {
    QueltXRSession::Recentre();
  } else if (kind == "quelt.cast.start") {
    // Each member has its own fallback: with "w" 1280 alone, the cast is 1280 by 592 at 24
    // pictures per second.
    const int width = AsInt(Read(order, "w", &AsWhole, bad), HubCastSource::Width);
    const int height = AsInt(Read(order, "h", &AsWhole, bad), HubCastSource::Height);
    const int rate = AsInt(Read(order, "fps", &AsWhole, bad), HubCastSource::Rate);
    if (!bad) cast_->Begin(width, height, rate);
  } else if (kind == "quelt.cast.stop") {
    cast_->End();
  } else if (kind == "quelt.pause") {
    const std::string message = Read(order, "text", &AsText, bad).value_or("");
    const std::string shown = Text::IsBlank(message) ? Quelt::UI::QueltLoc::Get("hub.pause.default") : message;
    if (!bad) overlay_->SetPause(true, shown);
  } else if (kind == "quelt.resume") {
    overlay_->SetPause(false);
  } else if (kind == "quelt.join") {
    return Join(order);
  } else if (kind == "quelt.scenes") {
    FindScenes(TextOf(order, "find")).Forget();
  } else if (kind == "quelt.signin") {
    return SignIn(order);
  } else if (kind == "quelt.lounge") {
    // The pause covers the view and holds movement and buttons, so it is lifted before GoToLounge
    // waits for leave to go.
    overlay_->SetPause(false);
    GoToLounge().Forget();
  }
  return !bad;
}

bool HubHeadsetAgent::Join(const Json& order) {
  bool bad = false;
  const auto scene = Read(order, "scene", &AsWhole, bad);
  const auto mode = Read(order, "mode", &AsText, bad);
  const bool together = Read(order, "together", &AsFlag, bad).value_or(true);
  // Without a scene number there is nowhere to go: the order is dropped, and counts as wrong only
  // if a value was of the wrong sort.
  if (bad || !scene) return !bad;
  // The place of a name in ModeNames is taken as the value of the Mode, so both lists must keep
  // the same order. A missing or unknown name means learning.
  const auto* known = std::ranges::find(DeepLinkRequest::ModeNames, mode.value_or(""));
  const auto chosen = known == std::end(DeepLinkRequest::ModeNames)
                          ? DeepLinkRequest::LearningMode
                          : static_cast<DeepLinkRequest::Mode>(known - std::begin(DeepLinkRequest::ModeNames));
  // Built as a link and parsed again, so that a trainer's order takes the same road through the
  // router as a link does. What Parse refuses is dropped.
  auto request = DeepLinkRequest::Parse(DeepLinkRequest::Build(chosen, std::to_string(*scene)));
  if (!request) return true;
  request->preConfirmed = request->fromTrainer = true;
  request->solo = !together;
  DeepLinkRouter::Instance().Submit(std::move(*request));
  return true;
}

// Only of use while a LoginManager is there and nobody is signed in; otherwise the order is passed
// over. How the attempt went is told by StatusJson, not by this result.
bool HubHeadsetAgent::SignIn(const Json& order) {
  LoginManager* login = LoginManager::Current.Get();
  if (!login || LoginManager::SignedIn()) return true;
  bool bad = false;
  const std::string user = Read(order, "user", &AsText, bad).value_or("");
  const std::string secret = Read(order, "pass", &AsText, bad).value_or("");
  const bool keep = Read(order, "remember", &AsFlag, bad).value_or(false);
  if (!bad) login->SignInFromTrainer(user, secret, keep);
  return !bad;
}

// Lists the scenes that the wearer may enter: trainers see their numbers nowhere else.
Task<> HubHeadsetAgent::FindScenes(std::string part) {
  constexpr size_t Most = 40;
  constexpr int PageSize = 24;
  // A later search raises the counter, and the check after each page lets an older one stop there.
  const int search = ++searches_;
  const std::string key = SearchText::Key(part);
  Json found = Json::array();
  for (int page = 1; found.size() < Most; ++page) {
    const Reading<TpListPage> spaces =
        co_await QueltCreatorApi::Post<TpListPage>("/tps/list", TpListQuery{page, PageSize, ""});
    if (Ended() || search != searches_) co_return;
    if (!spaces && found.empty()) co_return;  // nobody answered: what was found before may still be there
    if (!spaces) break;
    const std::vector<SimpleTP> list = spaces->data.value_or(std::vector<SimpleTP>());
    // The scenes of all spaces on the page are asked for before the first answer is awaited. They
    // are read in the same order, so asked[i] belongs to list[i].
    std::vector<Task<Reading<TPSceneTemplate>>> asked;
    for (const SimpleTP& space : list) {
      TPScene wanted;
      wanted.Id = space.Id;
      asked.push_back(QueltCreatorApi::Post<TPSceneTemplate>("/scenes/getAll", wanted));
    }
    for (size_t i = 0; i < list.size(); ++i) {
      const Reading<TPSceneTemplate> scenes = co_await asked[i];
      // A space whose scenes can't be had is left out; the others are still listed.
      if (!scenes) continue;
      for (const TPScene& scene : scenes->data.value_or(std::vector<TPScene>())) {
        const std::string name = scene.Titre.value_or("");
        // An empty search matches every scene, up to the limit of 40. Both sides go through
        // SearchText::Key, so that they are compared in the same form.
        if (found.size() < Most && (key.empty() || SearchText::Holds(SearchText::Key(name), key)))
          found.push_back({{"id", Numbers::ParseLong(scene.Id.value_or("")).value_or(0)},
                           {"name", name},
                           {"space", list[i].Titre}});
      }
    }
    if (!spaces->pagination || !spaces->pagination->hasNext) break;
  }
  // The search text goes back with its results, so that the trainer can tell which search they
  // answer. They stay in each status until another search replaces them.
  scenes_ = {{"find", part}, {"found", std::move(found)}};
}

Task<> HubHeadsetAgent::GoToLounge() {
  if (!Multiplayer::InRoom() || !co_await UnsavedWork::MayGo()) co_return;
  // Asked again, because the room may have been left while MayGo was awaited.
  if (Multiplayer::InRoom()) VirtualWorldManager::LeaveRoomAndLoadHomeScene();
}

// The first four members are always there. The others are added only when they apply, so a missing
// one means "no" or "not known".
std::string HubHeadsetAgent::StatusJson() const {
  Json status = {{"fps", Numbers::RoundToInt(rate_)},
                 {"inRoom", Multiplayer::InRoom()},
                 {"paused", overlay_->Paused()},
                 {"quality", QueltGraphicsTier::Current()}};
  const LoginManager* login = LoginManager::Current.Get();
  if (login && !LoginManager::SignedIn()) {
    status["login"] = true;
    status["signingIn"] = login->TrainerSignInBusy;
    if (!login->TrainerSignInError.empty()) status["signInError"] = login->TrainerSignInError;
  }
  const UserData* user = UserData::Instance.Get();
  if (user && user->isLoggedIn)
    status["user"] = user->username;
  else if (Settings::Int(UpdatesManager::AgreedTerms) != 1)
    status["terms"] = true;  // the first thing that somebody sees on a new headset
  if (*Quelt::UI::QueltLoadingCover::IsShowing) status["loading"] = true;
  // At most one of "stays" and "refused" is sent: an empty reason means that they are there
  // already. The next order that can be read clears both.
  if (notLed_ && notLed_->empty()) status["stays"] = true;
  if (notLed_ && !notLed_->empty()) status["refused"] = *notLed_;
  if (!scenes_.is_null()) status["scenes"] = scenes_;
  if (Multiplayer::InRoom()) status["room"] = Multiplayer::Client().room()->name;
  if (const SceneData* scene = SceneData::instance.Get(); scene && !scene->sceneName.empty()) {
    status["scene"] = scene->sceneName;
    status["space"] = scene->tpName;
  }
  if (DeviceManager::IsHeadset()) status["worn"] = Headset::Tracked();
  return WriteJson(status);
}
