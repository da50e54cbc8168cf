/*
 * Gets a ticket from the backend, connects the rooms with it and turns refusals into one retry, a
 * dialog or a new sign-in. Connect runs Begin, which goes on only while the client is idle;
 * without a fresh ticket a routine fetches one and then connects if that is still wanted. The
 * ticket lives outside the component, and its generation tells a routine that Forget was called
 * during a wait. Events of the room and voice clients are heard between OnEnable and OnDisable.
 * The last part builds the dialog that RoomManager uses for its troubles too.
 */
#include "app/network/QueltPhotonAuth.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/ApiRequest.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/UserData.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/UnaskedQuestion.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/network/Multiplayer.h"
#include "app/network/QueltPhotonEnvironments.h"
#include "base/Log.h"
#include "base/Only.h"
#include "base/Text.h"
#include "base/words/Dates.h"
#include "engine/bundles/Resources.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

using Quelt::UI::Answer;
using Quelt::UI::QueltLoc;
using Quelt::UI::QueltPopup;
using Quelt::UI::QueltToasts;
using Quelt::UI::UnaskedQuestion;

namespace {

constexpr const char* LogName = "[QueltPhotonAuth] ";

struct Ticket {
  std::string text, user;
  Moment expiry;
  int generation = 0;  // a request that began under another one is stale
  bool expiryTold = false, announced = false;

  bool Fresh(const UserData* person) const {
    // Counts as stale one hour early, and for anybody but the person it was fetched for: a ticket
    // that ends at 12:00 is used until just before 11:00.
    return !text.empty() && person && user == person->id && Dates::Now() + QueltPhotonAuth::RenewBefore < expiry;
  }
};
PerRun<Ticket> ticket;
Only<QueltPhotonAuth> host;

void Announce(const QueltPhotonEnvironments* environments) {
  // Forget leaves this flag alone, so the environment is logged once and not again after a new
  // sign-in.
  if (std::exchange(ticket->announced, true)) return;
  if (!environments)
    return Log::Warning(std::string(LogName) + "No environments in this build; connecting with a ticket.");
  Log::Info(std::string(LogName) + (environments->active ? "Production" : "Development") +
            (environments->Active().customAuth ? ", with tickets" : ", without tickets"));
}

// The ticket may lie in the answer or in its "data".
bool ReadTicket(const std::string& body) {
  Reading<Json> tree = ReadJson(body);
  if (!tree) return false;
  const Json& inner = PartOf(*tree, "data");
  const Json& from = inner.is_object() ? inner : *tree;
  std::string text = TextOf(from, "ticket");
  if (text.empty()) return false;
  ticket->text = std::move(text);
  // An end that is missing or can't be parsed becomes 11 hours from now. With the hour that Fresh
  // takes off, such a ticket serves for 10 hours.
  ticket->expiry = Dates::Parse(TextOf(from, "expiresAt")).value_or(Dates::Now() + QueltPhotonAuth::AssumedLifetime);
  return true;
}

}  // namespace

const QueltPhotonEnvironments* QueltPhotonEnvironments::Load() {
  static PerRun<std::optional<std::optional<QueltPhotonEnvironments>>> loaded;
  // The outer optional says whether the record was looked for, the inner one whether it was there,
  // so a build without it isn't searched again at the next call.
  if (!loaded.Get()) loaded.Get().emplace(Resources::ReadRecord<QueltPhotonEnvironments>("QUELT/PhotonEnvironments"));
  return *loaded.Get() ? &**loaded.Get() : nullptr;
}

std::string QueltPhotonAuth::Platform() {
  if (DeviceManager::IsHeadset()) return "quest";
#if defined(__ANDROID__)
  return "android";
#elif defined(__APPLE__) && TARGET_OS_IPHONE
  return "ios";
#else
  return "windows";
#endif
}

void QueltPhotonAuth::Bootstrap() { ApiConnection::LoginExpired->Listen(Action<>(&QueltPhotonAuth::LoginExpired)); }

QueltPhotonAuth& QueltPhotonAuth::Host() {
  if (!host.Get()) host = Scenes::Kept().Add("QueltPhotonAuth").Add<QueltPhotonAuth>();
  return *host.Get();
}

void QueltPhotonAuth::OnEnable() {
  RoomClient& client = Multiplayer::Client();
  client.Connected.Listen(this, &QueltPhotonAuth::OnConnected);
  client.Refused.Listen(this, &QueltPhotonAuth::OnRefused);
  client.Disconnected.Listen(this, &QueltPhotonAuth::OnDisconnected);
  VoiceClient& voice = Multiplayer::Voice();
  voice.Connected.Listen(this, &QueltPhotonAuth::OnVoiceConnected);
  voice.Refused.Listen(this, &QueltPhotonAuth::OnVoiceRefused);
  voice.Disconnected.Listen(this, &QueltPhotonAuth::OnVoiceEnded);
}

void QueltPhotonAuth::OnDisable() {
  RoomClient& client = Multiplayer::Client();
  client.Connected.Stop(this);
  client.Refused.Stop(this);
  client.Disconnected.Stop(this);
  VoiceClient& voice = Multiplayer::Voice();
  voice.Connected.Stop(this);
  voice.Refused.Stop(this);
  voice.Disconnected.Stop(this);
}

// ---- connecting

void QueltPhotonAuth::Connect() { Host().Begin(); }

const std::string& QueltPhotonAuth::Ticket() { return ticket->text; }

void QueltPhotonAuth::Forget() {
  ticket->text.clear();
  ticket->user.clear();
  ticket->expiry = {};
  ticket->expiryTold = false;
  // A fetch under way compares this number after its waits and drops what it got. It still holds
  // fetching_, so a Begin in the meantime only sets wanted_, and the old routine starts over for
  // it.
  ++ticket->generation;
  if (host.Get()) host.Get()->wanted_ = host.Get()->expired_ = host.Get()->retry_ = false;
}

void QueltPhotonAuth::Begin() {
  RoomClient& client = Multiplayer::Client();
  wanted_ = client.state() == RoomClient::State::Idle;
  if (!wanted_) return;
  const QueltPhotonEnvironments* environments = QueltPhotonEnvironments::Load();
  Announce(environments);
  if (environments && !environments->Active().customAuth) {
    wanted_ = false;
    return client.Connect(Multiplayer::Address(), {});
  }
  if (ticket->Fresh(UserData::Instance.Get())) return ConnectWithTicket();
  if (!fetching_) Run(FetchTicketThenConnect());
}

void QueltPhotonAuth::ConnectWithTicket() {
  wanted_ = false;
  RoomClient& client = Multiplayer::Client();
  if (client.state() != RoomClient::State::Idle) return;
  client.Connect(Multiplayer::Address(),
                 {{"ticket", ticket->text}, {"version", Application::Now().version}, {"platform", Platform()}});
}

Routine QueltPhotonAuth::FetchTicketThenConnect() {
  fetching_ = true;
  int generation = ticket->generation;
  std::string failure;
  UserData* user = UserData::Instance.Get();
  std::string token = user ? user->token : "";
  if (token.empty()) {
    fetching_ = false;
    SessionExpired();
    co_return;
  }
  // Three tries at most, with 7 seconds of waiting in all besides the requests themselves.
  for (float wait : FetchWaits) {
    if (wait > 0) co_await RealSeconds(wait);
    if (generation != ticket->generation) break;
    const auto answer = co_await Quelt::Creator::QueltCreatorApi::Ask({.method = "POST",
                                                                       .route = "photon/ticket",
                                                                       .json = WriteJson({{"platform", Platform()}}),
                                                                       .seconds = 15,
                                                                       .token = token});
    // Comes before the look at the status: a 401 for the token of somebody who has left must not
    // sign out whoever is here now.
    if (generation != ticket->generation) break;
    if (answer->status == 401) {
      Log::Warning(std::string(LogName) + "The login token was refused by the ticket endpoint; signing out.");
      fetching_ = false;
      SessionExpired();
      co_return;
    }
    user = UserData::Instance.Get();
    // An answer without an error but with no ticket in it is a failure too, and the next try
    // follows.
    if (answer->error.empty() && ReadTicket(answer->body)) {
      ticket->user = user ? user->id : "";
      Log::Info(std::string(LogName) + "Ticket until " + Dates::Format(ticket->expiry, "yyyy-MM-dd HH:mm:ss'Z'"));
      failure.clear();
      break;
    }
    failure = "HTTP " + std::to_string(answer->status) + " " + answer->error;
  }
  fetching_ = false;
  // Forget cleared wanted_, so if it is set again, somebody asked to connect after that. Begin can
  // start a new fetch because fetching_ is already false.
  if (generation != ticket->generation) {
    if (wanted_) Begin();
    co_return;
  }
  if (failure.empty()) {
    if (wanted_) ConnectWithTicket();
    co_return;
  }
  Log::Warning(std::string(LogName) + "No ticket: " + failure);
  wanted_ = false;
  Say("photon.offline.body", "");
}

// ---- refused

void QueltPhotonAuth::OnRefused(const std::string& message) {
  Log::Warning(std::string(LogName) + "The rooms refused the connection: " + message);
  if (Text::ContainsIgnoringCase(message, "none configured")) {
    Log::Error(std::string(LogName) +
               "The rooms know no tickets; this environment's customAuth has to be off until they do.");
    // Counted twice, so that the test below doesn't see 1: a new ticket wouldn't help here, and
    // the dialog comes at once.
    ++refusals_;
  }
  if (++refusals_ == 1) {
    // Has to come before retry_ is set, because Forget clears it. The new try waits for
    // OnDisconnected, as Begin does nothing until the client is idle.
    Forget();
    retry_ = true;
    return;
  }
  refusals_ = 0;
  Say("photon.refused.body", message);
}

void QueltPhotonAuth::OnDisconnected(Cause) {
  if (std::exchange(retry_, false)) Begin();
}

void QueltPhotonAuth::LoginExpired() {
  if (!ticket->expiryTold) Host().SessionExpired();
}

void QueltPhotonAuth::SessionExpired() {
  Forget();
  // Set after Forget, which clears both. Until the next Forget, further calls of LoginExpired do
  // nothing.
  ticket->expiryTold = expired_ = true;
  Run(AskToSignIn());
  (*Refused)(QueltLoc::Get("photon.session.body"));
}

Routine QueltPhotonAuth::AskToSignIn() {
  // A question that another one replaced wasn't answered, so it is put again a frame later, until
  // it gets an answer or Forget clears expired_.
  while (expired_ && co_await UnaskedQuestion::Ask({.title = QueltLoc::Get("photon.session.title"),
                                                    .message = QueltLoc::Get("photon.session.body"),
                                                    .confirm = QueltLoc::Get("common.ok")}) == Answer::Replaced)
    co_await NextFrame();
  // If Forget was called while the question stood open, signOut isn't raised.
  if (std::exchange(expired_, false)) (*signOut)();
}

void QueltPhotonAuth::Say(const std::string& bodyKey, const std::string& detail) {
  QueltConnectionTrouble::BackToMenu("photon.refused.title", bodyKey, detail, true);
  std::string text = QueltLoc::Get(bodyKey), more = Text::Trim(detail);
  (*Refused)(more.empty() ? text : text + "\n(" + more + ")");
}

// ---- the voices have a log-in of their own; without them the room goes on

void QueltPhotonAuth::OnVoiceEnded(Cause cause) {
  if (cause == Cause::AuthenticationRefused || cause == Cause::InvalidAuthentication) OnVoiceRefused(NameOf(cause));
}

void QueltPhotonAuth::OnVoiceRefused(const std::string& message) {
  // Told once until the voices connect again, however many tries fail in between.
  if (std::exchange(voiceFailed_, true)) return;
  Log::Warning(std::string(LogName) + "The Voice app refused the connection: " + message);
  QueltToasts::ShowKey("photon.voice.failed", Quelt::UI::ToastKind::Warning, 6);
}

// ---- one dialog for all of it

void QueltConnectionTrouble::BackToMenu(const std::string& titleKey, const std::string& bodyKey,
                                        std::string_view detail, bool offerReconnect) {
  const std::string& scene = Scenes::Active().name;
  bool signingIn = scene == "LoginScene" || scene == "StartScene";
  // In the two sign-in scenes nobody is asked about an entry. An entry under way is ended before
  // the dialog, and then the test for an open popup is skipped.
  bool entered = !signingIn && (*entering)();
  if (entered) (*leaveLoading)();
  // The way back into a lost room, for one, is worth more than the lobby's trouble.
  else if (offerReconnect && QueltPopup::IsOpen())
    return;
  std::string body = QueltLoc::Get(bodyKey), more = Text::Trim(detail);
  static const Pattern code("^\\w+$");
  // A single word, such as the name of a cause, goes to the log only; a detail with a space in it,
  // like "HTTP 500", is shown in brackets under the text.
  if (code.In(more))
    Log::Info("[Connection] " + bodyKey + " (" + more + ")");
  else if (!more.empty())
    body += "\n(" + more + ")";
  std::string title = QueltLoc::Get(titleKey);
  if (!offerReconnect || signingIn) return QueltPopup::Notify(title, body);
  QueltPopup::Ask(title, body, QueltLoc::Get("photon.retry"), QueltLoc::Get("common.close"),
                  Action<>(&QueltPhotonAuth::Connect));
}
