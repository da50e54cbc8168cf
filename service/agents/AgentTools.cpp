/*
 * Carries out the calls that agents make of their tools. Run gives a call a number and sends it
 * one of three ways: it reads what is saved, asks the person's program, or queues a change. Each
 * way ends in waits_.Finish under that number, where Run or a later `answer` call picks the
 * outcome up. Changes go in lanes, one after another: GoOn saves the first, and the next follows
 * once the rooms are through with it. Work refuses by throwing, and Try turns that into the
 * outcome. lock_ guards the lanes, the times of pictures and what is known of questions to people.
 */
#include "service/agents/AgentTools.h"

#include "base/Log.h"
#include "base/Text.h"
#include "service/accounts/StockWords.h"
#include "service/agents/AgentBatches.h"
#include "service/agents/AgentStops.h"
#include "service/agents/SavedPages.h"
#include "service/agents/SavedThings.h"
#include "service/net/Links.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"
#include "service/spaces/SceneSize.h"
#include "service/storage/LaidOver.h"

namespace {

constexpr const char* Stopped =
    "People in the room have stopped agents. Ask the person you work for; she can let you go on.";

// The question for the person's program: the tool's name and its arguments, without those that the service writes.
Json QuestionOf(const std::string& name, const Json& arguments) {
  // Arguments that are no object count as none. An agent can't set the dropped members itself:
  // `type` and `id` belong to the message around the question, and AskPerson puts `agent` in
  // afterwards. `what` needs no dropping, as it is overwritten.
  Json question = arguments.is_object() ? arguments : Json::object();
  for (const char* own : {"type", "id", "agent"}) question.erase(own);
  question["what"] = name;
  return question;
}

// Gives a reference and no copy, so `arguments` has to outlive its use. An empty list is refused
// just as one of 51 is.
const Json& ListIn(const Json& arguments, const char* member) {
  const Json& list = PartOf(arguments, member);
  if (!list.is_array() || list.empty() || list.size() > AgentLines::MostOps)
    throw Refusal{400, "refused", std::string("`") + member + "` is a list of 1 to 50."};
  return list;
}

Json Models(Database& database, const Json& arguments) {
  constexpr size_t Most = 60;
  const StockWords english("en"), french("fr");
  // Looked for as one piece of text in the English name, the category and the French name, all in
  // lower case. An empty search is found everywhere and so lists the whole catalogue.
  const std::string search = Text::Lower(Text::Trim(TextOf(arguments, "search")));
  Json models = Json::array(), answer;
  Rows rows = database.Ask(
      "SELECT catalogue.id, catalogue.name, type, catalogueCategories.name FROM catalogue"
      " JOIN catalogueCategories ON catalogueCategories.id = category WHERE catalogue.id > ?"
      " AND type IN ('3d', 'image', 'sound_effect') AND catalogueCategories.name <> 'queltenvironements'"
      " ORDER BY catalogue.id",
      WholeOf(arguments, "from"));
  while (rows.Next()) {
    const std::string name(english(rows.Text(1))), category(english(rows.Text(3)));
    const std::string words = Text::Lower(name + " " + category + " " + std::string(french(rows.Text(1))));
    if (words.find(search) == std::string::npos) continue;
    // Only a 61st match sets `next`, to the id of the 60th. The query takes ids above `from`, so
    // the next answer begins with that 61st. An answer without `next` is the last one.
    if (models.size() == Most) {
      answer["next"] = WholeOf(models.back(), "id");
      break;
    }
    models.push_back({{"id", rows.Text(0)}, {"name", name}, {"category", category}, {"type", rows.Text(2)}});
  }
  answer["models"] = std::move(models);
  return answer;
}

Json Files(Database& database, const Person& person) {
  Json files = Json::array();
  Rows rows = database.Ask(
      "SELECT id, title, description, type FROM library WHERE owner = ? AND type <> 'DATA'"
      " AND folder NOT LIKE 'quelt/%' ORDER BY place DESC LIMIT 300",
      person.id);
  while (rows.Next())
    files.push_back(
        {{"id", rows.Text(0)}, {"title", rows.Text(1)}, {"description", rows.Text(2)}, {"type", rows.Text(3)}});
  return {{"files", std::move(files)}};
}

// Her own scenes and those that she has the right to edit. The search is done here and not in the
// query, because both sides are folded first; the limit therefore counts matches, not rows read.
Json Scenes(Database& database, const Person& person, const std::string& search) {
  Json scenes = Json::array();
  const std::string wanted = Text::Folded(Text::Trim(search));
  Rows rows = database.Ask(
      "SELECT scenes.id, scenes.title, spaces.title FROM scenes JOIN spaces ON spaces.id = scenes.space"
      " WHERE spaces.owner = ?1"
      " OR EXISTS (SELECT 1 FROM sceneRights WHERE scene = scenes.id AND person = ?1 AND editScene)"
      " ORDER BY spaces.place DESC, scenes.place DESC",
      person.id);
  constexpr size_t Most = 300;
  while (rows.Next() && scenes.size() < Most) {
    const std::string title(rows.Text(1)), space(rows.Text(2));
    if (Text::Folded(title + " " + space).find(wanted) == std::string::npos) continue;
    scenes.push_back({{"id", rows.Text(0)}, {"title", title}, {"space", space}});
  }
  return {{"scenes", std::move(scenes)}};
}

}  // namespace

// One call of a tool on its way.
struct AgentTools::Use {
  HttpRequest request;  // without its body
  AgentKey key;
  const AgentTool& tool;
  Json arguments;
  int64_t scene = 0;   // that the person has open
  std::string number;  // under which its outcome is waited for

  // Changes to one scene share a lane, whoever makes them. Without a scene the person has her own,
  // below zero, so that it can't meet that of a scene: scene 12 gives 12, person 7 at home gives
  // -7.
  int64_t lane() const { return scene ? scene : -key.person.id; }
};

AgentTools::AgentTools(Backend& backend, AgentLines& lines, Rooms rooms)
    : backend_(backend),
      lines_(lines),
      rooms_(std::move(rooms)),
      waits_([&lines](double seconds, auto work) { lines.Later(seconds, std::move(work)); }) {}

// A tool that works anywhere has nothing to do with a scene that the person only visits: nobody there hears of it.
int64_t AgentTools::SceneFor(const AgentTool& tool, const Person& person) const {
  const std::vector<RoomSeat> seats = rooms_.seats(person.id);
  // Seats without a scene are passed over. If she is in several scenes, the first seat counts.
  const auto found = std::ranges::find_if(seats, [](const RoomSeat& seat) { return seat.scene > 0; });
  if (found == seats.end()) return 0;
  // A tool that needs a scene gets this one even if she may not edit it; CheckScene then refuses
  // it for that reason, and doesn't say that no scene is open.
  return tool.anywhere && !MayEdit(person, found->scene) ? 0 : found->scene;
}

// SceneToEdit tells by throwing, so a refusal means no. Other failures, such as those of the
// database, go on to the caller.
bool AgentTools::MayEdit(const Person& person, int64_t scene) const {
  try {
    backend_.storage.Read([&](Database& database) { SceneToEdit(database, person, scene); });
    return true;
  } catch (const Refusal&) {
    return false;
  }
}

// An agent reads a scene only for people who may edit it: quizzes hold their answers.
void AgentTools::CheckScene(Database& database, const Use& use) const {
  // Belongs in the transaction of the work that it guards, so that rights and stops are those of
  // that moment. A tool that works anywhere passes without a scene, but where it has one, a stop
  // holds for it too.
  if (!use.scene && use.tool.anywhere) return;
  if (!use.scene)
    throw Refusal{409, "refused",
                  "The person has no scene open in Quelt. `scenes` lists hers, and `open_scene` asks her to go there."};
  SceneToEdit(database, use.key.person, use.scene);
  if (AgentStops::Until(database, use.scene)) throw Refusal{409, "stopped", Stopped};
}

void AgentTools::Run(const HttpRequest& request, const AgentKey& key, const AgentTool& tool, const Json& arguments,
                     AgentWaits::Outcome tell) {
  // Handled before Begin, so that fetching an earlier outcome doesn't itself take one of the
  // places for waiting calls.
  if (tool.does == AgentTool::Does::Wait) return waits_.Await(key.id, TextOf(arguments, "number"), std::move(tell));
  auto use = std::make_shared<const Use>(
      Use{{.method = request.method, .path = request.path, .headers = request.headers, .from = request.from},
          key,
          tool,
          arguments,
          SceneFor(tool, key.person),
          waits_.Begin(key.id)});
  // Without a number there is nothing to wait for, so the answer goes out directly.
  if (use->number.empty()) return tell({{"error", "Four of your calls wait for their answers. Wait for those first."}});
  switch (tool.does) {
    case AgentTool::Does::Read: Try(*use, &AgentTools::Read); break;
    case AgentTool::Does::Change: Queue(use); break;
    case AgentTool::Does::Person: Try(*use, &AgentTools::AskPerson); break;
    default: Try(*use, &AgentTools::Look); break;
  }
  // The outcome may be there already: Read finishes inside Try, and so does a refused call.
  waits_.Await(key.id, use->number, std::move(tell));
}

// Runs one step of a call and gives true if it didn't throw. That needn't mean that the call is
// finished: a question or a change may still be on its way. After a refusal the outcome is set
// here, so the work must not have finished the number itself before it throws. Unexpected failures
// go to the log, and the agent gets only a general sentence.
bool AgentTools::Try(const Use& use, void (AgentTools::*work)(const Use&)) {
  Json refused;
  try {
    (this->*work)(use);
  } catch (const Refusal& refusal) {
    refused = {{"error", refusal.error}};
    refused.update(refusal.more);
  } catch (const std::exception& failure) {
    Log::Error(std::string("[Agents] ") + use.tool.name + ": " + failure.what());
    refused = {{"error", "The service could not do this."}};
  }
  const bool ok = refused.is_null();
  if (!ok) waits_.Finish(use.number, std::move(refused));
  // Written down later, hence the copies: `use` may be gone by then. `ok` is that of this step, so
  // a question that the program answers with an error afterwards still counts as done. Without a
  // scene the title is empty.
  backend_.storage.Later([key = use.key, name = std::string(use.tool.name), scene = use.scene, ok](Database& database) {
    Rows rows = database.Ask("SELECT title FROM scenes WHERE id = ?", scene);
    const std::string title(rows.Next() ? rows.Text(0) : "");
    AgentKeys::NoteCall(database, key, name, title, ok);
  });
  return ok;
}

void AgentTools::Queue(std::shared_ptr<const Use> use) {
  const int64_t lane = use->lane();
  {
    std::lock_guard hold(lock_);
    auto& waiting = lanes_[lane];
    waiting.push_back(std::move(use));
    // The first of a lane stays in it while it is worked on. If another is there, that one's end
    // starts this one; starting it here too would let two changes of a scene run at once.
    if (waiting.size() > 1) return;
  }
  work_.Do([this, lane] { GoOn(lane); });
}

// With the first that waits.
void AgentTools::GoOn(int64_t lane) {
  // Say A, B and C wait. If A is refused, it is taken out here and the loop goes on with B. If B
  // is saved, the loop ends, and the `done` in Change takes B out and calls GoOn for C. A lane is
  // in lanes_ only while something is in it, which is what `at` relies on. The lock is not held
  // during the work, so calls can queue up meanwhile.
  while (true) {
    std::shared_ptr<const Use> use;
    {
      std::lock_guard hold(lock_);
      use = lanes_.at(lane).front();
    }
    if (Try(*use, &AgentTools::Change)) return;  // the next one follows once the rooms have this one
    std::lock_guard hold(lock_);
    auto& waiting = lanes_.at(lane);
    waiting.pop_front();
    if (!waiting.empty()) continue;
    lanes_.erase(lane);
    return;
  }
}

// ---- questions

void AgentTools::Ask(const Use& use, const Json& question, const std::function<void(Json&)>& work) {
  // The answer comes later on another thread, so the callback holds copies of the number and of
  // `work`. `work` can count on an object, but it may be one with an `error`. It runs before
  // Finish, so what it adds still reaches the agent.
  if (use.scene) lines_.ShowWork(use.scene, use.key.name);
  lines_.Ask(use.key.person.id, use.scene, question, [this, number = use.number, work](Json answer) {
    if (!answer.is_object()) answer = {{"error", "The person's program could not answer that."}};
    if (work) work(answer);
    waits_.Finish(number, std::move(answer));
  });
}

void AgentTools::Look(const Use& use) {
  Json saved;
  // Checked before the person's program hears of anything. The list of pages is read in the same
  // transaction and joined to the program's answer later.
  backend_.storage.Read([&](Database& database) {
    CheckScene(database, use);
    if (use.tool.does == AgentTool::Does::Pages) saved = SavedPages::List(database, use.scene);
  });
  const Json question = QuestionOf(use.tool.name, use.arguments);
  if (use.tool.does == AgentTool::Does::Pages) {
    return Ask(use, question, [saved](Json& answer) { answer["saved"] = saved; });
  }
  if (use.tool.does == AgentTool::Does::Import) {
    const std::string address = TextOf(use.arguments, "url");
    if (!address.starts_with("https://") && !address.starts_with(Links::Here))
      throw Refusal{400, "refused", "The address begins with https://."};
    // The answer names the animations that were made. Those that MadeDocument finds are noted
    // under the agent's key as its changes; the others are left out.
    return Ask(use, question, [this, key = use.key, scene = use.scene](Json& answer) {
      std::vector<std::string> made;
      for (const Json& motion : PartOf(answer, "animations")) made.push_back(TextOf(motion, "id"));
      backend_.storage.Later([key, scene, made](Database& database) {
        std::vector<AgentBatches::Change> changes;
        for (const std::string& id : made) {
          if (auto change = SavedPages::MadeDocument(database, key.person, "animations", id))
            changes.push_back(*std::move(change));
        }
        AgentBatches::Note(database, key, scene, "", changes);
      });
    });
  }
  if (use.tool.does != AgentTool::Does::Picture) return Ask(use, question);
  // Each holds up the person's screen for a moment.
  double wait = 0;
  {
    // `next` is the earliest time for the person's next picture, whichever agent asks, and each
    // call books its second at once. Calls at 10.0, 10.2 and 10.3 wait 0, 0.8 and 1.7 seconds and
    // so go out at 10, 11 and 12.
    std::lock_guard hold(lock_);
    double& next = pictureAt_[use.key.person.id];
    const double now = NetLoop::Now();
    wait = std::max(0.0, next - now);
    next = std::max(now, next) + 1;
  }
  if (wait <= 0) return Ask(use, question);
  // Here `use` is captured as a copy, since the caller's may be gone when the time has come.
  lines_.Later(wait, [this, question, use] { Ask(use, question); });
}

void AgentTools::Read(const Use& use) {
  const std::string name = use.tool.name;
  // If the reading throws, Finish isn't reached, and Try sets the outcome instead. The first four
  // tools return before CheckScene: they aren't about the open scene, so they work without one and
  // during a stop. What matches no name ends at `saved_things`, so a new reading tool needs a line
  // of its own above that.
  waits_.Finish(use.number, backend_.storage.Read([&](Database& database) -> Json {
    if (name == "scenes") return Scenes(database, use.key.person, TextOf(use.arguments, "search"));
    if (name == "models") return Models(database, use.arguments);
    if (name == "files") return Files(database, use.key.person);
    if (name == "documents") return SavedPages::Documents(backend_, database, use.key.person, use.arguments);
    CheckScene(database, use);
    lines_.ShowWork(use.scene, use.key.name);
    if (name == "read_page") return SavedPages::Read(database, use.scene, TextOf(use.arguments, "pageId"));
    return SavedThings::List(database, use.scene, PartOf(use.arguments, "ids"), WholeOf(use.arguments, "from"));
  }));
}

// ---- changes

void AgentTools::Change(const Use& asked) {
  const std::string name = asked.tool.name, page = TextOf(asked.arguments, "pageId");
  const bool isPage = name.starts_with("page"), isLibrary = name == "library";
  // A copy, because its scene may be set to 0 below. `asked` keeps the scene under which the call
  // was queued.
  Use use = asked;
  // Her library is hers wherever she is. A room hears of it only where she may edit.
  if (isLibrary && use.scene && !MayEdit(use.key.person, use.scene)) use.scene = 0;
  // Only writing or removing a page has to wait for its editor; starting and stopping leave its
  // content alone. A new page has no id yet, and nobody can be editing it.
  if (isPage && name != "page_run" && name != "page_stop" && !page.empty() && rooms_.isEdited(use.scene, page))
    throw Refusal{409, "locked", "Somebody is editing this page right now. Try again in half a minute."};
  Call call{backend_, use.request, use.key.person, {}, {}};
  Json ops, answer;
  const bool isFull = call.IsFull();
  AgentBatches::Work save;
  // Prepares what `write` then does in the transaction. `save` stays empty for `remove`,
  // `page_run` and `page_stop`, which `write` handles itself.
  const auto prepare = [&] {
    if (!isLibrary) backend_.storage.Read([&](Database& database) { CheckScene(database, use); });
    save = isLibrary               ? SavedPages::ToWriteDocument(call, use.arguments)
           : name == "page"        ? SavedPages::ToWrite(call, use.scene, use.arguments)
           : name == "page_remove" ? SavedPages::ToRemove(call, use.scene, page)
           : name == "spawn"       ? SavedThings::ToSpawn(call, use.scene, ListIn(use.arguments, "things"))
           : name == "update"      ? SavedThings::ToUpdate(call, use.scene, ListIn(use.arguments, "things"))
                                   : AgentBatches::Work();
  };
  const auto write = [&](Database& database) {
    // Should `write` run more than once, news from the earlier run must not be told as well. `ops`
    // and `answer` are set anew for the same reason.
    call.news.clear();
    // Ask again: the key may have been deleted, or agents stopped, a moment ago.
    AgentKeys::Holder(database, use.request, backend_.localAccounts);
    CheckScene(database, use);
    // Pages need the right to script on top of the right to edit.
    if (isPage) SceneToScript(database, use.key.person, use.scene);
    // Starting and stopping save nothing. They go through the transaction for its checks, and then
    // only the op goes to the room; no batch is noted, so there is none to undo.
    if (name == "page_run" || name == "page_stop") {
      ops = Json::array({{{"op", name}, {"pageId", page}}});
      answer = {{"pageId", page}};
      return;
    }
    // Made before the change and checked after it. If Check refuses, no batch is noted and nothing
    // goes to the room. A library document belongs to no scene and isn't measured.
    std::optional<SceneSize> size;
    if (!isLibrary) size.emplace(database, use.scene, use.key.person, isFull);
    AgentBatches::Outcome outcome =
        save ? save(database) : SavedThings::Remove(database, use.scene, ListIn(use.arguments, "ids"));
    if (size) size->Check(database);
    // In the same transaction as the change, so that neither is saved without the other.
    AgentBatches::Note(database, use.key, use.scene, TextUpTo(use.arguments, "label", LongestTitle), outcome.changes);
    ops = std::move(outcome.ops);
    answer = std::move(outcome.answer);
  };
  WritePrepared(prepare,
                [&] { backend_.storage.Write(write, {"agent of " + std::to_string(use.key.person.id), name}); });
  // Told only after the write has gone through, so that nobody hears of a change that was refused.
  for (const Call::News& news : call.news) backend_.tell(news.person, news.event, news.data);
  if (use.scene) lines_.ShowWork(use.scene, use.key.name);
  // The lane comes from `asked`: if `use` has lost its scene, its own lane would be another one,
  // and `at` below would not find this call.
  const auto done = [this, answer, number = use.number, lane = asked.lane()](Json refused) {
    Json outcome = answer;
    // "room" lists what is saved but doesn't show in the room yet, in the program's words.
    if (!refused.empty()) outcome["room"] = std::move(refused);
    waits_.Finish(number, std::move(outcome));
    {
      std::lock_guard hold(lock_);
      auto& waiting = lanes_.at(lane);
      waiting.pop_front();
      if (waiting.empty()) {
        lanes_.erase(lane);
        return;
      }
    }
    // `done` runs on the thread of the lines, so the next change goes to work_ and doesn't hold
    // that thread up with the database.
    work_.Do([this, lane] { GoOn(lane); });
  };
  // Send has to call `done` in every case, also for scene 0 or without ops: until then this call
  // stays first, and its lane stands still.
  lines_.Send(use.scene, std::move(ops), AgentLines::By::Agent, done);
}

Json AgentTools::Undo(const HttpRequest& request, const std::string& id, const std::string& batch) {
  std::set<std::string> edited;
  int64_t scene = 0;
  backend_.storage.Read([&](Database& database) {
    const AgentKey key = AgentKeys::Own(database, backend_.routes.asker(database, request), id);
    scene = AgentBatches::SceneOf(database, key, batch);
    // At first these are all pages of the batch; below, only those stay that somebody is editing
    // now, and Undo is told of them.
    edited = AgentBatches::PagesOf(database, batch);
  });
  // Rooms are asked before the transaction: they may wait for the database themselves.
  std::erase_if(edited, [&](const std::string& page) { return !rooms_.isEdited(scene, page); });
  Call call{backend_, request, {}, {}, {}};
  AgentBatches::Undone undone = AgentBatches::Undo(call, id, batch, edited);
  // Refused only if nothing at all could be undone. Otherwise the answer counts what was undone
  // and says what was kept.
  if (!undone.changes && !edited.empty()) throw Refusal{409, "locked", "Somebody is editing this page right now."};
  for (const Call::News& news : call.news) backend_.tell(news.person, news.event, news.data);
  // Sent as a person's change, so it doesn't wait while agents are stopped. Nobody waits for what
  // the rooms say to it.
  lines_.Send(undone.scene, std::move(undone.ops), AgentLines::By::Person, [](const Json&) {});
  return {{"undone", undone.changes}, {"kept", undone.kept}};
}

// ---- what a person has to allow

void AgentTools::AskPerson(const Use& use) {
  const int64_t person = use.key.person.id;
  Json question = QuestionOf(use.tool.name, use.arguments);
  question["agent"] = use.key.name;
  backend_.storage.Read([&](Database& database) {
    CheckScene(database, use);
    if (std::string_view(use.tool.name) != "open_scene") return;
    // Id and title come from the database and replace what the agent may have sent under these
    // names, so the person reads the scene's real title.
    const int64_t scene = SceneToFind(database, use.key.person, WholeOf(use.arguments, "scene")).scene;
    Rows rows = database.Ask("SELECT title FROM scenes WHERE id = ?", scene);
    rows.Next();
    question["scene"] = std::to_string(scene);
    question["title"] = rows.Text(0);
  });
  {
    std::lock_guard hold(lock_);
    const auto no = noes_.find(person);
    const double left = no == noes_.end() ? 0 : no->second.until - NetLoop::Now();
    // Rounded up, so that the agent doesn't come back too early: with 42.5 seconds left it reads
    // 43.
    if (left > 0)
      throw Refusal{429, "declined", "The person said no. Ask again in " + std::to_string(1 + int(left)) + " seconds."};
    // Otherwise the next question would come right after a no.
    if (!asked_.insert(person).second)
      throw Refusal{409, "refused", "The person still thinks about the question before, or lets an agent play."};
  }
  Ask(use, question, [this, person](const Json& answer) {
    constexpr double First = 60, Later = 600;  // seconds
    const bool isNo = TextOf(answer, "answer") == "declined";
    std::lock_guard hold(lock_);
    asked_.erase(person);
    // An error is neither yes nor no: it frees her for the next question but leaves earlier noes
    // counted. Any other answer forgets them.
    if (!isNo) {
      if (!answer.contains("error")) noes_.erase(person);
      return;
    }
    No& no = noes_[person];
    // The first no holds for 60 seconds, each further one for 600, until another answer than no
    // clears the count.
    no.until = NetLoop::Now() + (no.times++ ? Later : First);
  });
}
