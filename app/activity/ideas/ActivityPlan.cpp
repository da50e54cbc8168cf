/*
 * Turns a plan, a JSON file among the assets, into an activity with documents, things, scripts,
 * roles and scores. Make gives the parts of the plan new ids, stores its documents one after the
 * other and then writes all these ids into the plan before anything is built from it. Things and
 * pages are handed to NewActivity, which gets a function that builds each thing once its pose is
 * known. What is changed outside the activity leaves an action in its failed list to take it back,
 * and what has to wait for the things goes into its placed list.
 */
#include "app/activity/ideas/ActivityPlan.h"

#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/dialogues/studio/DialoguesSection.h"
#include "app/activity/ideas/ArrivalView.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/lines/DialogueLibrary.h"
#include "app/activity/paths/SeenFirst.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/present/QueltPresent.h"
#include "app/activity/present/studio/CutsceneEditor.h"
#include "app/activity/quizzes/QuizLaunch.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/quizzes/studio/QuizzesSection.h"
#include "app/activity/results/NewSession.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/activity/scoring/ScoreEvents.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/making/catalogue/QueltObjectLibrary.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltRecords.h"
#include "base/Log.h"
#include "base/data/Assets.h"
#include "base/data/Merge.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

using It = Own<NewActivity>;
using Catalogue = Library::QueltObjectLibrary;
using Pose = NewActivity::Pose;

// ---- words

std::string Here() { return UI::QueltLoc::Language() == "fr" ? "fr" : "en"; }
// Gives the words in the reader's language, or nothing if the plan has none.
std::string Say(const Json& words) { return Record::Read<LocText>(words).OrDefault().Get(); }

// ---- documents

// Deletes a document. Without a line it tries again until the backend answers.
template <class Def>
Task<> Withdraw(QueltLibraryStore<Def>* library, std::string id) {
  constexpr float Pause = 5;  // seconds
  while ((co_await library->Delete(id)).Lost()) co_await RealSeconds(Pause);
}

// In the library until it turns out that the rest can't be made. Answers its id, or nothing.
template <class Def>
Task<std::string> Store(It activity, QueltLibraryStore<Def>* library, Def document) {
  const auto made = co_await library->Create(std::move(document));
  if (!made.document) co_return "";
  const std::string id = made.document->id;
  // The document is marked as used only when the activity stands. Withdraw isn't waited for, as it
  // may go on trying for long without a line.
  activity->placed.emplace_back([id] { QueltOrganizer::UsedHere(std::string(Def::Kind), id); });
  activity->failed.emplace_back([library, id] { Withdraw(library, id).Forget(); });
  co_return id;
}

// Kinds with a main language get that of the reader, then the other one: for a French reader, main
// "fr" and the languages "fr", "en". Kinds without that field are left as read.
template <class Def>
Def Document(const Json& content) {
  Def made = Record::Read<Def>(content).OrDefault();
  if constexpr (requires { made.mainLanguage; }) {
    made.mainLanguage = Here();
    made.languages = {Here(), Here() == "fr" ? "en" : "fr"};
  }
  return made;
}

// ---- models of the catalogue

Task<> ReadCatalogue() {
  // The callback writes into a variable of this task, which lives on because the loop ends only
  // after it was called. What the callback is told isn't looked at, so a failed load would end the
  // wait as well.
  bool read = false;
  Catalogue::Of(Catalogue::Family::Models).Load(Action<const std::string&>([&read](const std::string&) {
    read = true;
  }));
  while (!read) co_await NextFrame();
}

// The catalogue speaks the language of its reader, plans speak English.
const Catalogue::Item* ModelNamed(const std::string& name) {
  // Both the plain and the translated name are tried. Before the catalogue is read this finds
  // nothing, which is why Make waits for ReadCatalogue first.
  const std::string shown = UI::QueltDefaultNames::Show(name);
  for (const Own<Catalogue::Item>& item : Catalogue::Of(Catalogue::Family::Models).All().value_or(Catalogue::Items())) {
    if (item->Name() == name || item->Name() == shown) return item.Get();
  }
  return nullptr;
}

// ---- things

Vector2 Two(const Json& thing, const char* key) {
  // Plans write the second coordinate first: [4, 1] becomes x = 1 and y = 4. A pair that is
  // missing or has another length becomes zero.
  const Json& pair = PartOf(thing, key);
  return pair.size() == 2 ? Vector2{pair[1].get<float>(), pair[0].get<float>()} : Vector2{};
}
Vector3 Three(const Json& thing, const char* key, Vector3 otherwise) {
  const Json& size = PartOf(thing, key);
  return size.size() == 3 ? Vector3{size[0].get<float>(), size[1].get<float>(), size[2].get<float>()} : otherwise;
}

ToolBoxBTN TileOf(const Json& thing) {
  ToolBoxBTN tile{.name = Say(PartOf(thing, "name"))};
  const std::string name = TextOf(thing, "thing");
  // A model's record is copied, so the new name doesn't change the catalogue. A name that the
  // catalogue lacks gives a cube, and a thing without one takes the shape from the plan.
  if (const Catalogue::Item* model = name.empty() ? nullptr : ModelNamed(name)) {
    EnvironementObject record = model->record;
    if (!tile.name.empty()) record.nom = tile.name;
    tile.data = std::move(record);
    return tile;
  }
  if (!name.empty()) Log::Warning("[ActivityPlan] The catalogue has no \"" + name + "\": a cube stands there.");
  const std::string shape = name.empty() ? TextOf(thing, "shape") : "cube";
  tile.link = ToolsGenerator::LinkOf({shape, "", "/assets/shapes/" + shape + ".glb"});
  return tile;
}

std::shared_ptr<IQueltRecord> Build(const Json& thing, Pose pose) {
  const bool isShape = thing.contains("shape");
  Json properties = PartOf(thing, "blocks");
  // Further keys are added below, which needs an object even if the plan has no blocks.
  if (!properties.is_object()) properties = Json::object();
  if (properties.contains("point")) properties["point"]["name"] = Say(PartOf(thing, "name"));
  if (thing.contains("paint")) properties.update({{"painted", true}, {"paint", TextOf(thing, "paint")}});
  if (FlagOf(thing, "shiny")) properties.update({{"surfaced", true}, {"gloss", 0.95}});
  if (isShape) {
    // Kept before the scale is overwritten, because a width of 0 in the plan means the length that
    // the pose brings. With size [0, 3, 0.2] and a pose 6 long, the shape becomes 6 by 3 by 0.2
    // and is raised by 1.5 to stand on its spot.
    const float length = pose.Scale.x;
    pose.Scale = Three(thing, "size", One);
    if (pose.Scale.x == 0) pose.Scale.x = length;
    pose.Position.y += pose.Scale.y / 2;  // shapes have their place in their middle
  } else {
    // Models are scaled evenly and aren't raised.
    pose.Scale = One * (thing.contains("scale") ? NumberOf(thing, "scale") : 1.0f);
  }
  std::shared_ptr<IQueltRecord> record = TileSpawner::NewRecord(TileOf(thing), pose, QueltBlob::Write(properties));
  // A thing is solid and visible unless the plan says otherwise. A missing "solid" must not be
  // read as false, so its presence is asked first.
  record->isTrigger = thing.contains("solid") && !FlagOf(thing, "solid");
  record->grabbable = FlagOf(thing, "carried");
  record->isMeshVisible = !FlagOf(thing, "hidden");
  return record;
}

// A film from where its maker stood, with a step forward.
std::shared_ptr<IQueltRecord> Film(const std::string& name, const Json& film, const Pose& pose) {
  constexpr float Eyes = 1.65f, Before = 2, Step = 1, Down = 0.12f;  // metres
  // The camera looks against the pose's own forward direction. It starts 2 metres before the spot
  // at eye height, looks slightly down and moves on by 1 metre, so it ends 1 metre before it.
  const Vector3 ahead = pose.Rotation * -Forward;
  const Vector3 from = pose.Position - ahead * Before + Up * Eyes;
  const Quaternion look = Quaternion::Looking((ahead - Up * Down).Unit());
  CutsceneBlock made;
  made.name = name;
  made.length = 6;
  ShotClip& shot = made.shots.emplace_back();
  shot.id = "s1";
  shot.len = made.length;
  shot.name = UI::QueltLoc::Get("present.shot.defaultName", {1});
  shot.kind = ShotClip::Ab;
  shot.from = CameraPose::Of(from, look);
  shot.to = CameraPose::Of(from + ahead * Step, look);
  for (const char* direction : {FadeClip::In, FadeClip::Out}) {
    FadeClip& fade = made.fades.emplace_back();
    fade.id = made.FreeId("f");
    fade.dir = direction;
    fade.len = 1;
    // In 6 seconds the first fade begins at 0 and the last at 6 - 1 = 5.
    fade.at = direction == FadeClip::In ? 0 : made.length - fade.len;
  }
  CardClip& card = made.cards.emplace_back();
  card.id = "c1";
  card.at = 0.3f;
  card.len = 2;  // then the words come in its place
  card.card = TextOf(film, "card");
  NarrationClip& line = made.narration.emplace_back();
  line.id = "n1";
  line.at = 2.4f;
  // The card stands from 0.3 to 2.3 and the line runs from 2.4 to 6, the end of the film. Whoever
  // changes the length has to move these too.
  line.len = 3.6f;
  line.line = TextOf(film, "line");
  return QueltRecords::New(QueltCutscene::Kind, Record::ToTree(made, Record::Blocks), name, pose.Position,
                           pose.Rotation);
}

// How near somebody has to come for the task that leads there; zero if none does.
float FoundFrom(const Json& things, const std::string& id) {
  // Looks through the tasks of all things for one that is done by reaching this thing. The colon
  // before the id keeps "a1" from fitting a target that ends in "ba1". The first such task
  // decides.
  for (const Json& thing : things) {
    for (const Json& task : PartOf(PartOf(thing, "block"), "tasks")) {
      const Json& done = PartOf(task, "done");
      const std::string target = TextOf(done, "target");
      if (TextOf(done, "kind") == "reach" && target.ends_with(":" + id)) return NumberOf(done, "radius");
    }
  }
  return 0;
}

void Put(NewActivity& activity, const Json& things, const Json& plan) {
  const std::string kind = TextOf(plan, "kind");
  NewActivity::Thing thing;
  thing.id = TextOf(plan, "id");
  thing.spot = {.at = Two(plan, "at"), .by = Two(plan, "by"), .room = Two(plan, "room"), .keepsApart = kind == "zone"};
  // Needs the whole list, as the task that leads here belongs to another thing.
  thing.spot.found = FoundFrom(things, thing.id);
  thing.spot.isSign = plan.value("blocks", Json::object()).contains("screen");
  if (plan.contains("to")) thing.to = ActivityFloor::Spot{.at = Two(plan, "to"), .by = Two(plan, "toBy")};
  thing.up = NumberOf(plan, "up");
  thing.turn = NumberOf(plan, "turn");
  std::string name = Say(PartOf(plan, "name"));
  // A record without a name gets the next one of its kind. Plain things may stay without.
  if (name.empty() && !kind.empty()) name = activity.NameOfNext(kind);
  // The plan is captured by value, since this runs later, when the JSON that Make worked on may be
  // gone.
  thing.make = [plan, kind, name](const Pose& pose) -> std::shared_ptr<IQueltRecord> {
    if (kind.empty()) return Build(plan, pose);
    if (kind == QueltCutscene::Kind) return Film(name, PartOf(plan, "film"), pose);
    Json block = PartOf(plan, "block");
    // A block that points to a document of the library isn't given a name of its own.
    if (!block.contains("libraryId")) block["name"] = name;
    return QueltRecords::New(kind, std::move(block), name, pose.Position, pose.Rotation);
  };
  activity.Put(std::move(thing));
}

// ---- scripts

UnifiedBlock Block(const Json& plan) {
  // A block is written as its name, its arguments and then one list for each branch. ["a", {"x":
  // ["b", {}]}, [["c", {}]]] becomes block a with block b in its socket x and c in its only
  // branch. An array among the arguments is always read as a block, so a plain list can't be
  // passed, and even a block without arguments needs its empty object.
  UnifiedBlock made = QueltFlowWriter::Block(plan[0].get<std::string>());
  for (const auto& [name, value] : plan[1].items()) {
    if (name == "variableKey")
      made.VariableKey = value.get<std::string>();
    else
      made.Arguments->emplace(name, value.is_array() ? SocketValue(Block(value)) : SocketValue(value));
  }
  for (size_t i = 2; i < plan.size(); ++i) {
    UnifiedBranch& inside = made.Body.emplace_back();
    for (const Json& one : plan[i]) inside.Statements.push_back(Block(one));
  }
  return made;
}

// Puts all scripts of the plan on one page that starts by itself. The variables are whole numbers
// that begin at 0. Without a script no page is made, even if variables are named.
void AddScripts(NewActivity& activity, const Json& plan) {
  constexpr float Apart = 640;
  UnifiedPageDocument page{.PageName = Say(plan["name"]), .AutoStart = true};
  for (const Json& name : PartOf(plan, "variables"))
    page.Variables.push_back({name.get<std::string>(), std::string(UnifiedVariableTypes::Int), "0"});
  for (const Json& script : PartOf(plan, "scripts")) {
    NewActivity::Blocks then;
    for (const Json& one : script["then"]) then.push_back(Block(one));
    UnifiedBlock root = QueltFlowWriter::When(Block(script["when"]), std::move(then));
    // Moves each script beside those before it: the third is shifted by 2 * 640 = 1280.
    root.X = *root.X + Apart * static_cast<float>(page.Roots.size());
    page.Roots.push_back(std::move(root));
  }
  if (!page.Roots.empty()) activity.AddPage(std::move(page));
}

// Tells whether a script begins with people coming or going. Make then has the new page greet once
// it is made.
bool Greets(const Json& plan) {
  return std::ranges::any_of(PartOf(plan, "scripts"),
                             [](const Json& script) { return script["when"][0] == "events_player_joins_leaves"; });
}

// ---- who plays, and what counts

// They are here once the room has told of them. Only then can more be said about them.
Task<> AddRoles(std::string example) {
  constexpr double Patience = 5;  // seconds
  // Roles or teams that a maker already has are never replaced by the example. If the room doesn't
  // tell of the new ones within the time, the work goes on without them.
  const auto any = [] { return QueltPlayers::Setup().HasRoles() || QueltPlayers::Setup().HasTeams(); };
  if (example.empty() || any()) co_return;
  QueltPlayerSetupPanel::ExampleNow(example);
  for (const double end = Clock::RealTime() + Patience; !any() && Clock::RealTime() < end;) co_await NextFrame();
}

// The changed roles and scores are saved together with the placed things. If that fails, they come back as they were.
void ChangePlayers(NewActivity& activity, const Json& plan, const PlayersSetup& before) {
  auto draft = QueltPlayers::Edit();
  // The plan's briefing goes to roles that host, and never replaces one that is already shown.
  for (RoleDef& role : draft->roles) {
    if (!role.host || role.does.briefing.Shows() || !plan.contains("brief")) continue;
    role.does.briefing.kind = RoleBriefing::Card;
    role.does.briefing.text = Record::Read<LocText>(plan["brief"]).OrDefault();
  }
  ScoringSetup scoring = Record::Read<ScoringSetup>(draft->scoring, Record::Blocks).OrDefault();
  const Json& adds = PartOf(plan, "scoring");
  // Without "points" in the plan, points count. Scoring is fresh if it was never used and has no
  // rules; what a maker has already set up is kept as far as possible.
  const bool counts = !plan.contains("points") || FlagOf(plan, "points"),
             fresh = !scoring.used && scoring.rules.empty();
  constexpr std::string_view Counts[]{"quiz_start", "dialogues_start"};
  // Quizzes or conversations in the scene may already earn points, so their scoring must not be
  // hidden or emptied below.
  const bool others = SceneBlocks::HasAny(Counts);
  if (fresh && counts) {
    scoring.visibility = ScoringSetup::Live;
    if (scoring.scores.empty()) scoring.scores.push_back(ScoreDef::Points());
  } else if (fresh && !others) {  // its tasks would earn some
    scoring.visibility = ScoringSetup::Nothing;
    scoring.scores.clear();
  }
  if (adds.is_object()) {
    if (others && !adds.contains("grade")) scoring.rules = ScoreEvents::Rules(scoring);  // they go on counting
    const Json& scores = PartOf(adds, "scores");
    // A plan that brings rules but no scores relies on the usual points, so these have to exist.
    if (scores.empty()) {
      if (!scoring.Score(ScoreDef::Points().id)) scoring.scores.push_back(ScoreDef::Points());
    } else if (fresh && !others && scoring.scores.size() < 2) {
      const ScoreDef first = Record::Read<ScoreDef>(scores[0]).OrDefault();
      scoring.scores.clear();  // nothing earns the usual points: people would read that they have none
      // The plan's first score leads the board. If it belongs to teams, teams are compared instead
      // of people.
      scoring.leaderboard.by = first.id;
      if (first.scope == ScoreDef::Team) scoring.leaderboard.between = LeaderboardSetup::Teams;
    }
    for (const Json& one : scores) {
      const ScoreDef score = Record::Read<ScoreDef>(one).OrDefault();
      // A score whose id is already there is shared and keeps its settings.
      if (!scoring.Score(score.id)) scoring.scores.push_back(score);
    }
    for (const Json& one : PartOf(adds, "rules")) {
      ScoreRule rule = Record::Read<ScoreRule>(one).OrDefault();
      // A plan can be used more than once, so its rules get new ids each time.
      rule.id = Merge::NewId("rule_");
      scoring.rules.push_back(std::move(rule));
    }
    // This can switch the setting on but never off, as other activities may need it.
    scoring.onlyRules |= FlagOf(adds, "onlyRules");
    if (adds.contains("grade")) scoring.grade = Record::Read<GradeSetup>(adds["grade"]).OrDefault();
    scoring.used = true;
  }
  const Json written = Record::ToTree(scoring, Record::Blocks);
  // Scoring is left unwritten if the plan adds nothing to it, it is shown live and none was
  // written before.
  if (adds.is_object() || scoring.visibility != ScoringSetup::Live || before.scoring.is_object())
    draft->scoring = written;
  QueltPlayers::SaveSetup(draft);
  // The whole setup goes back to the copy, which also takes back the roles that AddRoles made.
  activity.failed.emplace_back([before] {
    auto draft = QueltPlayers::Edit();
    *draft = PlayersSetup(before);
    QueltPlayers::SaveSetup(draft);
  });
}

void AddPieces(NewActivity& activity, const Json& plan) {
  if (!plan.is_object()) return;
  const PresentBlock adds = Record::Read<PresentBlock>(plan).OrDefault();
  QueltPresent::Change([&](PresentBlock& pieces) {
    for (const CardDef& card : adds.cards) pieces.cards.push_back(card);
    for (const NarrationLine& line : adds.lines) pieces.lines.push_back(line);
  });
  // Taken back by id, which works because Make gave these cards and lines new ids. Other people's
  // pieces, and changes made since, stay.
  activity.failed.emplace_back([adds] {
    QueltPresent::Change([&](PresentBlock& pieces) {
      std::erase_if(pieces.cards, [&](const CardDef& card) { return adds.Card(card.id); });
      std::erase_if(pieces.lines, [&](const NarrationLine& line) { return adds.Line(line.id); });
    });
  });
}

// ---- what one does next

void AddNext(NewActivity& activity, const Json& step) {
  // A step is a list whose first word says what to do and whose last, if there are more, says with
  // what. The fixed words are tried first; the other steps need an icon in second place.
  const std::string what = step[0], of = step.size() > 1 ? step.back().get<std::string>() : "";
  const auto add = [&](const char* key, const char* icon, Action<> go) {
    activity.next.push_back({key, icon, std::move(go)});
  };
  if (what == "try") return activity.next.push_back(NewActivity::TryIt());
  if (what == "flow") return activity.next.push_back(NewActivity::SeeScripts());
  if (what == "people") return add("ideas.next.people", "groups", Action<>([] { QueltEditRail::OpenTool("players"); }));
  if (what == "items")
    return add("ideas.next.addItems", "inventory_2", Action<>([] { QueltEditRail::OpenTool("items"); }));
  if (what == "launch")
    return activity.next.push_back(
        {"ideas.next.launch", "play_arrow", Action<>([of] { QuizLaunch::Open(of).Forget(); }), "quiz.launch.go"});
  if (what == "film") {
    return add("ideas.next.editStory", "movie", Action<>([of] {
                 // Looked up when it is pressed, as the film may have been deleted by then.
                 if (QueltCutscene* story = QueltCutscene::Get(of)) CutsceneEditor::Open(*story);
               }));
  }
  if (what.starts_with("ideas.next.write"))
    return activity.next.push_back({what, step[1].get<std::string>(), Action<>([of] {
                                      // The step doesn't tell whether the id belongs to a quiz or
                                      // a conversation, so both sections are given it.
                                      QuizzesSection::OpenAny(of);
                                      DialoguesSection::OpenAny(of);
                                    })});
  activity.next.push_back(NewActivity::Show(what, step[1].get<std::string>(), of));
}

}  // namespace

// A file that is missing or can't be read gives an empty value, which Make turns down because it
// isn't an object.
Json ActivityPlan::Read(std::string_view id) {
  return ReadJson(Assets::Read("activities/" + std::string(id) + ".json").value_or("")).OrDefault();
}

void ActivityPlan::PutThings(NewActivity& activity, const Json& plan) {
  const Json& things = PartOf(plan, "things");
  for (const Json& thing : things) Put(activity, things, thing);
}

Task<bool> ActivityPlan::Make(Own<NewActivity> activity, std::string id) {
  const Json plan = Read(id);
  if (!plan.is_object()) co_return false;
  co_await ReadCatalogue();
  SceneTemplate::Swaps own;
  // Gathers the new ids by the names the plan uses, so that making the same plan twice doesn't mix
  // up the two.
  for (const Json& thing : PartOf(plan, "things")) own.emplace(TextOf(thing, "id"), NewActivity::NewId());
  for (const char* list : {"cards", "lines"}) {
    for (const Json& piece : PartOf(PartOf(plan, "present"), list))
      own.emplace(TextOf(piece, "id"), Merge::NewId(std::string(list) + "_"));
  }
  for (const Json& score : PartOf(PartOf(plan, "scoring"), "scores")) {
    // Scores marked with "x_" belong to this activity alone. The others keep their id and can so
    // join a score that the scene already has.
    if (TextOf(score, "id").starts_with("x_")) own.emplace(TextOf(score, "id"), Merge::NewId("score_"));
  }
  // Each kind of document may name those before it.
  for (const char* kind : {CharacterDef::Kind, ItemDef::Kind, QuizDef::Kind, DialogueDef::Kind}) {
    for (const auto& [name, content] : PartOf(plan, kind).items()) {
      // Done anew for each document, as the ids of those stored so far have to be in it. For the
      // same reason they are stored one after the other and not at once.
      const Json document = ReadJson(SceneTemplate::With(WriteJson(content), own)).OrDefault();
      std::string made;
      if (kind == CharacterDef::Kind) {
        made = co_await Store(activity, &QueltCharacters::Library(), Document<CharacterDef>(document));
      } else if (kind == ItemDef::Kind) {
        ItemDef item = Document<ItemDef>(document);
        // Plans name a model as the icon; the item needs that model's picture, or none if there is
        // no such model.
        const Catalogue::Item* model = ModelNamed(item.icon);
        item.icon = model ? model->record.Image.value_or("") : "";
        made = co_await Store(activity, &QueltItems::Library(), std::move(item));
      } else if (kind == QuizDef::Kind) {
        made = co_await Store(activity, &QuizLibrary::Library(), Document<QuizDef>(document));
      } else {
        made = co_await Store(activity, &DialogueLibrary::Library(), Document<DialogueDef>(document));
      }
      // Ends at the first document that can't be stored. Those before it have already left their
      // withdrawal in the failed list.
      if (made.empty()) co_return false;
      own.emplace(name, std::move(made));
    }
  }
  // Only now are all ids known, so everything below reads this copy and not the plan.
  Json mine = ReadJson(SceneTemplate::With(WriteJson(plan), own)).OrDefault();
  // Its middle is what people see who come in.
  const auto fromMiddle = [](const Json& thing) {
    // Measures how far a thing stands to the side: at [5, -3] it is 3, at [5, 0.5] it is 0.5, so
    // the second wins. Records get a number so large that a plain thing always comes before them.
    return thing.contains("kind") ? 1e9f : std::abs(Two(thing, "at").x);
  };
  const auto middle = std::ranges::min_element(mine["things"], {}, fromMiddle);
  // If the plan has nothing but records, the nearest is one of them and is left as it is.
  if (middle != mine["things"].end() && !middle->contains("kind"))
    (*middle)["blocks"][SeenFirst::Kind] = SeenFirst::BlockOfNext();
  AddPieces(*activity, PartOf(mine, "present"));
  PutThings(*activity, mine);
  AddScripts(*activity, mine);
  for (const Json& step : PartOf(mine, "next")) AddNext(*activity, step);
  // Copied before AddRoles changes the setup, or a failure would bring back the example's roles as
  // well.
  const PlayersSetup before(QueltPlayers::Setup());
  co_await AddRoles(TextOf(mine, "roles"));
  ChangePlayers(*activity, mine, before);
  activity->placed.emplace_back([] { TurnArrivals().Forget(); });
  if (Greets(mine)) {
    // Has to wait until the things are placed, because the page doesn't exist before.
    activity->placed.emplace_back([] {  // by the page that was just written
      if (PageManager::Instance) NewSession::GreetOnceMade(PageManager::Instance->Pages().back()->Id);
    });
  }
  co_return true;
}

}  // namespace Quelt::Creator
