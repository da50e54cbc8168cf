/*
 * Applies batches of changes from agents to the open scene and answers their questions. Receive
 * queues a batch, Tick starts ApplyAll when none is running, and ApplyAll works through the queue
 * over many frames and acknowledges each batch by its "seq". Questions don't wait in that queue:
 * Answer replies at once through AgentStatus, or starts Later for work that takes time. Reset
 * raises generation_, by which a run that is still suspended notices that it is out of date.
 */
#include "app/links/agents/QueltMcpApplier.h"

#include "app/links/agents/AgentConsent.h"
#include "app/links/agents/AgentObjects.h"
#include "app/links/agents/AgentPages.h"
#include "app/links/agents/AgentSight.h"
#include "app/links/agents/AgentStatus.h"
#include "app/links/agents/QueltMcpAnimationImport.h"
#include "app/links/agents/QueltMcpLink.h"
#include "app/links/agents/QueltMcpMapper.h"
#include "app/links/agents/play/QueltMcpPlayTest.h"
#include "app/making/saving/SceneSaver.h"
#include "base/Log.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Mcp {

namespace {

// The words of an exception.
std::string Message(const std::exception_ptr& error) {
  // An exception_ptr can't be looked into directly; throwing it again is the way to get at its
  // type and words.
  try {
    std::rethrow_exception(error);
  } catch (const std::exception& known) {
    return known.what();
  } catch (...) {
    return "It failed.";
  }
}

}  // namespace

// ---- changes

void QueltMcpApplier::Receive(Json batch) {
  // A refused batch is acknowledged too, under its own seq, so the sender isn't left without a
  // reply.
  if (QueltMcpPlayTest::MayEdit()) return queue_.push_back(std::move(batch));
  // The service tries again until it knows these rights as well.
  const Json refused{{"op", "merge"}, {"why", "The person may not edit this scene."}};
  QueltMcpLink::Send({{"type", "ack"}, {"seq", PartOf(batch, "seq")}, {"results", {refused}}});
}

void QueltMcpApplier::Tick() {
  if (running_ || queue_.empty()) return;
  // This is set before the run begins, as the run outlasts this frame and the next Tick must not
  // start a second one.
  running_ = true;
  ApplyAll(generation_).Forget();
}

void QueltMcpApplier::Reset() {
  queue_.clear();
  // A new run may start right away, even if the old one still waits for a frame. The raised
  // generation keeps the old one from applying or acknowledging more.
  running_ = false;
  ++generation_;
}

Task<> QueltMcpApplier::ApplyAll(int mine) {
  while (!queue_.empty() && generation_ == mine) {
    const Json batch = std::move(queue_.front());
    queue_.pop_front();
    const Json& changes = PartOf(batch, "ops");
    Json results = Json::array();
    Own<AgentObjects> objects = Make<AgentObjects>(changes);
    co_await NextFrame();  // the rest of this one takes in what is saved
    double mark = Clock::SinceStart();
    int done = 0;
    // Where "ops" is no array the batch counts as empty, and is still acknowledged.
    for (const Json& change : changes.is_array() ? changes : Json::array()) {
      // Whichever limit is reached first ends the frame's share: 8 changes or 3 ms. The ninth
      // change finds done at 8 and waits for the next frame, where it is the first, so done goes
      // on from 1 and not 0.
      if (done++ == MostInAFrame || (Clock::SinceStart() - mark) * 1000 > FrameBudgetMs) {
        co_await NextFrame();
        mark = Clock::SinceStart();
        done = 1;
      }
      // The scene may have been reset during the wait above, so this is asked again right before
      // each change.
      if (generation_ != mine) co_return;
      std::string why;
      try {
        why = co_await Apply(objects, change);
      } catch (const Cancelled&) {
        // A cancelled task has to end here; caught below, it would be noted as a failed change and
        // the loop would go on.
        throw;
      } catch (...) {
        why = Message(std::current_exception());
        LogEscaped("A change by an agent", std::current_exception());
      }
      // Only failures are listed, so empty results mean that the whole batch was applied.
      if (!why.empty())
        results.push_back({{"id", PartOf(change, "id")}, {"op", PartOf(change, "op")}, {"why", std::move(why)}});
    }
    if (generation_ != mine) co_return;
    QueltMcpLink::Send({{"type", "ack"}, {"seq", PartOf(batch, "seq")}, {"results", std::move(results)}});
    // Then they are compared with what is saved, before more of them come.
    co_await AgentObjects::Hear(std::exchange(objects, nullptr));
    co_await NextFrame();
  }
  // A run from before a Reset must leave the flag alone: it may belong to a newer run by now, and
  // Tick would start another beside it.
  if (generation_ == mine) running_ = false;
}

// An empty text means that the change was made; any other says why it was not. Both parameters are
// taken by value, so they last while the coroutine is suspended.
Task<std::string> QueltMcpApplier::Apply(Own<AgentObjects> objects, Json change) {
  const std::string kind = TextOf(change, "op");
  if (kind == "spawn") co_return co_await objects->Spawn(std::move(change));
  if (kind == "update") co_return co_await objects->Update(std::move(change));
  if (kind == "remove") {
    objects->Remove(TextOf(change, "id"));
    co_return "";
  }
  if (kind == "merge") {
    // Without a SceneSaver the merge counts as failed, as it does when the saved scene can't be
    // taken over.
    const bool merged = SceneSaver::Instance && co_await SceneSaver::Instance->TakeOverSaved();
    co_return merged ? "" : "What is saved could not be read.";
  }
  const std::string page = TextOf(change, "pageId");
  if (kind == "page") co_return co_await AgentPages::Replace(std::move(change));
  if (kind == "page_remove") co_return AgentPages::Remove(page);
  if (kind == "page_run") co_return AgentPages::Start(page);
  if (kind == "page_stop") co_return AgentPages::Stop(page);
  if (kind == "library") {
    AgentPages::Library(TextOf(change, "kind"), TextOf(change, "id"));
    co_return "";
  }
  co_return "This app does not know that change; it needs updating.";
}

// ---- questions

namespace {

void SendAnswer(const Json& question, Json data) {
  QueltMcpLink::Send({{"type", "answer"}, {"id", PartOf(question, "id")}, {"data", std::move(data)}});
}

}  // namespace

QueltMcpApplier::Work QueltMcpApplier::WorkFor(const std::string& what) {
  if (what == "snapshot") return &AgentSight::Picture;
  if (what == "map") return &QueltMcpMapper::Answer;
  if (what == "import_animation") return &QueltMcpAnimationImport::Answer;
  if (what == "open_scene") return &AgentConsent::OpenScene;
  if (what == "play") return &AgentConsent::Play;
  return nullptr;
}

// A learner's agent must not read what a quiz asks. The service looks at that as well.
bool QueltMcpApplier::MayAsk(const std::string& what) {
  constexpr std::string_view Always[] = {"status", "open_scene", "import_animation"};
  return std::ranges::count(Always, what) || QueltMcpPlayTest::MayEdit();
}

void QueltMcpApplier::Answer(const Json& question) {
  const std::string what = TextOf(question, "what");
  if (!MayAsk(what)) return SendAnswer(question, {{"error", "The person may not edit this scene."}});
  // The rights are checked before this, so slow work is started only for those who may ask for it.
  if (const Work work = WorkFor(what)) return Later(work, question).Forget();
  // If the quick answer throws, data is still null and goes out that way, so the agent gets a
  // reply in any case.
  Json data;
  try {
    data = AgentStatus::Answer(what, question);
  } catch (...) {
    LogEscaped("Answering an agent", std::current_exception());
  }
  SendAnswer(question, std::move(data));
}

Task<> QueltMcpApplier::Later(Work work, Json question) {
  Json data;
  try {
    data = co_await work(question);
  } catch (const Cancelled&) {
    // Cancelled work sends no answer, while other exceptions are answered with their words.
    throw;
  } catch (...) {
    data = {{"error", Message(std::current_exception())}};
    LogEscaped("Answering an agent", std::current_exception());
  }
  SendAnswer(question, std::move(data));
}

}  // namespace Quelt::Mcp
