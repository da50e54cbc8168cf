/*
 * Puts an agent's requests to the user and carries them out after a yes. OpenScene and Play check
 * the request first, then go through Ask, which waits until no other popup is open and keeps the
 * pause after a no. That pause is shared, so refusing one kind of request also silences the other.
 * The agent gets a JSON answer in each case; a request that falls into the pause reads as
 * declined, just like a real no.
 */
#include "app/links/agents/AgentConsent.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/UnaskedQuestion.h"
#include "app/links/agents/AgentSight.h"
#include "app/links/agents/QueltMcpLink.h"
#include "app/links/agents/play/QueltMcpPlayTest.h"
#include "app/making/sharing/DeepLinkRouter.h"
#include "app/network/Multiplayer.h"
#include "app/network/UnsavedWork.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Quelt::UI::QueltLoc, Quelt::UI::QueltPopup;

namespace Quelt::Mcp {

namespace {

// How many times in a row the user has said no, and the real time until which no question is put.
// A yes clears both.
struct Refusals {
  int count = 0;
  double until = 0;
};
PerRun<Refusals> refusals;

// The agent hears that it is on the way before the room closes.
Task<> Go(std::string scene) {
  // OpenScene doesn't wait for this task, so its answer can leave during this frame.
  co_await NextFrame();
  DeepLinkRequest request;
  request.rawUrl = DeepLinkRequest::Build(DeepLinkRequest::LearningMode, scene);
  request.action = DeepLinkRequest::OpenSceneAction;
  request.id = scene;
  request.preConfirmed = true;
  DeepLinkRouter::Instance().Submit(std::move(request));
}

// The line is up, and the service lets this person edit here.
bool MayPlay() { return QueltMcpLink::CanStop() && !QueltMcpLink::Stopped(); }

bool Resting() { return Clock::RealTime() < refusals->until; }

}  // namespace

Task<bool> AgentConsent::Ask(UI::UnaskedQuestion question) {
  // Their answer to the question before counts for this one too.
  while (QueltPopup::IsOpen()) {
    // Another popup may open in the frame after one closes, so the loop looks again before it goes
    // on.
    co_await QueltPopup::Free();
    co_await NextFrame();
  }
  if (Resting()) co_return false;
  const UI::Answer answer = co_await UI::UnaskedQuestion::Ask(std::move(question));
  // The link may have been stopped or signed out while the question stood there. Then even a yes
  // doesn't count, and a no starts no pause.
  if (QueltMcpLink::Stopped() || !QueltMcpLink::SignedIn()) co_return false;
  if (answer == UI::Answer::Yes) {
    refusals = Refusals();
    co_return true;
  }
  // With a first no at second 100, questions rest until 160; with another at 200, until 800. Any
  // answer but yes counts as a no.
  refusals->until = Clock::RealTime() + (refusals->count++ ? LaterPause : FirstPause);
  co_return false;
}

std::string AgentConsent::AgentName(const Json& question) {
  const std::string name = TextOf(question, "agent");
  return name.empty() ? QueltLoc::Get("mcp.chip.agent") : name;
}

Task<Json> AgentConsent::OpenScene(Json question) {
  const std::string scene = TextOf(question, "scene"), title = TextOf(question, "title");
  // A scene id consists of digits only, so "12a" or an empty one is turned down without asking.
  if (scene.empty() || scene.find_first_not_of("0123456789") != std::string::npos)
    co_return Json{{"answer", "bad scene"}};
  const bool agrees =
      co_await Ask({.title = QueltLoc::Get("mcp.open.title"),
                    .message = QueltLoc::Get("mcp.open.message", {AgentName(question), title.empty() ? scene : title}),
                    .confirm = QueltLoc::Get("mcp.open.yes"),
                    .cancel = QueltLoc::Get("mcp.open.no")});
  // Unsaved changes may keep them here after all.
  if (!agrees || !co_await UnsavedWork::MayGo()) co_return Json{{"answer", "declined"}};
  Go(scene).Forget();
  co_return Json{{"answer", "opening"}};
}

Task<Json> AgentConsent::Play(Json question) {
  // Asked first, so that the user isn't bothered with a test that couldn't run anyway.
  if (const std::string why = QueltMcpPlayTest::WhyNot(); !why.empty()) co_return Json{{"error", why}};
  const Json steps = PartOf(question, "steps").is_array() ? PartOf(question, "steps") : Json::array();
  std::string message = QueltLoc::Get("mcp.play.message", {AgentName(question), std::to_string(steps.size())});
  const JoinedRoom* room = Multiplayer::Client().room();
  // The user is among the players: with three in the room, the message speaks of two others.
  if (const size_t people = room ? room->players.size() : 0; people > 1)
    message += "\n" + QueltLoc::Get("mcp.play.others", {std::to_string(people - 1)});
  const bool agrees = co_await Ask({.title = QueltLoc::Get("mcp.play.title"),
                                    .message = message,
                                    .confirm = QueltLoc::Get("mcp.play.yes"),
                                    .cancel = QueltLoc::Get("mcp.play.no")});
  if (!agrees) co_return Json{{"answer", "declined"}};
  co_return co_await QueltMcpPlayTest::Run(
      steps, {.shots = TextOf(question, "shots", "fail"), .picture = &AgentSight::Picture, .mayGoOn = &MayPlay});
}

}  // namespace Quelt::Mcp
