// The blocks with which scripts give clues and tools and hear what learners find, and tasks that are done by finding
// it.
#include "app/activity/clues/QueltClues.h"
#include "app/activity/conditions/TaskConditions.h"
#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/flow/PersonValues.h"
#include "app/activity/guides/GuideTargets.h"
#include "app/activity/items/ItemSupply.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/kit/KitCamera.h"
#include "app/activity/kit/KitParts.h"
#include "app/activity/kit/KitScanner.h"
#include "app/activity/kit/KitWindow.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/spots/TakenItem.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/BuildsOn.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/RecordLists.h"
#include "app/blocks/language/values/SharedValues.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

// "any" is the id of the list entry for all categories. "photos" is the name under which photo
// counts are shown to other people and read back, so both sides must use it.
constexpr const char *AnyCategory = "any", *Photos = "photos";

std::vector<RoomPlayer*> PlayersOf(const std::optional<Choice>& audience, const ScriptRun& run) {
  return CreatorFlowBlocks::PlayersOf(audience, run);
}

// What the camera can show, or the scanner read.
GuideTargets::Options Subjects(bool (*fits)(const RuntimeMadeObject&)) {
  // Begins with all guide targets and strikes out what doesn't fit, so order and words stay those
  // of GuideTargets.
  GuideTargets::Options subjects = GuideTargets::Everything();
  std::erase_if(subjects, [&](const auto& one) {
    const bool isThing = one.id.starts_with("object:") || one.id.starts_with("char:");
    // What follows the colon is the object's id: "object:a7" is looked up as "a7". Targets of
    // other kinds give no thing and are struck out below.
    const RuntimeMadeObject* thing = isThing ? RuntimeMadeObject::WithId(one.id.substr(one.id.find(':') + 1)) : nullptr;
    return !thing || !fits(*thing);
  });
  return subjects;
}
GuideTargets::Options ForPhotos() { return Subjects(&KitCamera::CanShow); }
GuideTargets::Options ForScans() { return Subjects(&KitScanner::CanRead); }

// All clues of a category, and when each was found; nothing while one is missing.
std::string Whole(const Notebook& book, std::string_view category) {
  // The text serves as a fingerprint that CategoryComplete compares. If a clue is lost and found
  // again at another time, the text differs. A category without any clues gives an empty text too,
  // the same as an incomplete one.
  std::string all;
  for (const SceneClue& clue : QueltClues::All()) {
    if (clue.def.category != category) continue;
    const NoteClue* found = book.Clue(clue.def.id);
    if (!found) return "";
    all += found->id + " " + found->at + " ";
  }
  return all;
}

// ---- what they do

void AddClue(ScriptRun run, Choice clue, std::optional<Choice> audience) {
  // A block in which no clue is chosen does nothing.
  if (!clue.empty()) QueltKit::AddClue(clue, CreatorFlowBlocks::PlayersOrAll(audience, run));
}
void RemoveClue(ScriptRun run, Choice clue, std::optional<Choice> audience) {
  if (!clue.empty()) QueltKit::RemoveClue(clue, CreatorFlowBlocks::PlayersOrAll(audience, run));
}
void GiveTool(ScriptRun run, std::optional<Choice> action, Choice tool, std::optional<Choice> audience) {
  // The tool list also offers the documents, because the block that opens the kit shares it. They
  // can't be given or taken, so such a block does nothing here.
  if (tool.empty() || tool == KitWindow::Documents) return;
  // Only an action that starts with "take", in whatever case and with spaces around it, removes
  // the tool. Any other word gives it, and so does a missing action.
  QueltKit::Enable(tool, CreatorFlowBlocks::PlayersOrAll(audience, run),
                   !Text::Lower(Text::Trim(action.value_or(Choice()))).starts_with("take"));
}
void OpenKit(ScriptRun run, std::optional<Choice> tool, std::optional<Choice> audience) {
  QueltKit::Open(tool.value_or(Choice(KitSettings::Notebook)), PlayersOf(audience, run));
}

// ---- what they hear of: on the device of who found it

class ClueFound final : public FeatureTrigger {
 public:
  explicit ClueFound(BlockParameters& inputs) : clue_(inputs.GetDropdown("clue")) {}

 private:
  void Hook() override { Hear(*QueltKit::ClueAdded, &ClueFound::OnFound); }
  void OnFound(const std::string& clue) {
    if (clue == clue_) Fire();
  }
  std::string clue_;
};

class PhotoTaken final : public FeatureTrigger {
 public:
  explicit PhotoTaken(BlockParameters& inputs) : subject_(inputs.GetDropdown("object")) {}

 private:
  void Hook() override { Hear(*QueltKit::PhotoTaken, &PhotoTaken::OnPhoto); }
  void OnPhoto(const NotePhoto& photo) {
    // A photo can show several subjects. This fires once for each photo, however often the subject
    // is listed in it.
    if (std::ranges::count(photo.subjects, subject_)) Fire();
  }
  std::string subject_;
};

class ThingScanned final : public FeatureTrigger {
 public:
  explicit ThingScanned(BlockParameters& inputs) : subject_(inputs.GetDropdown("object")) {}

 private:
  void Hook() override { Hear(*QueltKit::Scanned, &ThingScanned::OnScan); }
  // Earlier scans aren't remembered here, so each report of the subject fires again. What else the
  // event brings along isn't needed.
  void OnScan(const std::string& subject, const std::string&) {
    if (subject == subject_) Fire();
  }
  std::string subject_;
};

class CategoryComplete final : public FeatureTrigger {
 public:
  explicit CategoryComplete(BlockParameters& inputs) : category_(inputs.GetDropdown("category")) {}

 private:
  void Hook() override { Hear(*QueltKit::ClueAdded, &CategoryComplete::OnFound); }
  void OnFound(const std::string& id) {
    // Look takes the notebook by value, before it waits. So the category is judged by what the
    // book held when this clue came in, even if more clues arrive during loading.
    if (!category_.empty()) Look(id, QueltKit::Book()).Forget();
  }
  // Others of the category may stand in documents that this device hasn't read yet.
  Task<> Look(std::string id, Notebook book) {
    co_await QueltClues::Load();
    const std::optional<SceneClue> clue = QueltClues::Find(id);
    // Without the clue its category can't be told, so nothing fires.
    if (!clue) co_return;
    const std::string& category = clue->def.category;
    // With "any", the category of the clue just found is the one that is judged, not all of them
    // together.
    if (category_ != AnyCategory && category_ != category) co_return;
    // A teammate's notebook may bring several clues at once. Each of them finds the category complete, so it counts
    // once.
    const std::string whole = Whole(book, category);
    // Say clues a and b complete a category and arrive together. The first event finds both in the
    // book, stores the text and fires; the second finds the same text and stays quiet. An
    // incomplete category doesn't reach the exchange, so the text told last is kept, and a clue
    // found anew at another time can fire once more.
    if (!whole.empty() && std::exchange(told_[category], whole) != whole) Fire();
  }
  std::string category_;
  // Kept apart by category, so that with "any" the completion of one doesn't hide or repeat that
  // of another.
  std::map<std::string, std::string> told_;  // by category
};

// ---- lists

std::vector<NamedRecord> Clues() {
  std::vector<NamedRecord> clues;
  for (const SceneClue& clue : QueltClues::All(QueltClues::Editing)) clues.push_back({clue.def.id, clue.def.Title()});
  return clues;
}

std::vector<NamedRecord> Tools() {
  std::vector<NamedRecord> tools;
  for (const std::string_view tool : KitSettings::Tools)
    tools.push_back({std::string(tool), UI::QueltLoc::Get("kit.tool." + std::string(tool))});
  tools.push_back({KitWindow::Documents, UI::QueltLoc::Get("kit.tab.documents")});
  return tools;
}

std::vector<NamedRecord> Categories() {
  // The entry for any category is there even when the space has no kit settings.
  std::vector<NamedRecord> categories{{AnyCategory, UI::QueltLoc::Get("flow.kit.anyCategory")}};
  if (const KitSettings* kit = KitSettings::Now()) {
    for (const ClueCategory& category : kit->categories) categories.push_back({category.id, category.name.Get()});
  }
  return categories;
}

std::vector<NamedRecord> Named(const GuideTargets::Options& subjects) {
  std::vector<NamedRecord> named;
  for (const auto& one : subjects) named.push_back({one.id, one.words});
  return named;
}

// ---- tasks

class ClueCondition final : public ITaskCondition {
  std::string_view Id() const override { return "clue"; }
  std::string_view Icon() const override { return "lightbulb"; }
  // Built from the list that the script blocks use, so tasks and blocks offer the same clues under
  // the same names.
  static TaskConditions::Options All() {
    TaskConditions::Options clues;
    for (const NamedRecord& clue : Clues()) clues.push_back({clue.id, clue.name});
    return clues;
  }
  void BuildFields(Node& page, TaskCondition& condition, const Action<>& changed) const override {
    const TaskConditions::Options clues = All();
    // The callback holds a reference to the condition, which therefore has to outlive these
    // fields. `changed` is copied.
    TaskConditions::Pick(page, "objectives.field.clue", clues, condition.target.value_or(""),
                         Action<const std::string&>([&condition, changed](const std::string& chosen) {
                           condition.target = chosen;
                           changed();
                         }));
    if (clues.empty()) CreatorUI::Hint(page, "objectives.field.noClues");
  }
  bool Met(const TaskCondition& condition, const ObjectiveCheck&) const override {
    return QueltKit::Has(nullptr, condition.target.value_or(""));
  }
  std::string Summary(const TaskCondition& condition) const override {
    return UI::QueltLoc::Get("objectives.sum.clue", {TaskConditions::NameOf(All(), condition.target.value_or(""))});
  }
  // A clue may stand in a document that hangs nowhere, or wait for a script that nobody has written.
  std::string Problem(const TaskCondition& condition) const override {
    constexpr std::string_view Gives[]{"kit_add_clue"};
    const std::string id(condition.Target());
    if (id.empty()) return TaskConditions::Gone;
    const std::vector<SceneClue> here = QueltClues::All();
    const auto found = std::ranges::find(here, id, [](const SceneClue& clue) { return clue.def.id; });
    // A block may name the clue by its id or by its title, so both are searched for. If the clue
    // isn't here, the id stands in for the title.
    const std::string names[]{id, found == here.end() ? id : found->def.Title()};
    // Two ways of handing out a clue count: a block that adds it, and a role that begins with it.
    const bool isGiven =
        SceneBlocks::HasFor(Gives, names) || std::ranges::any_of(QueltPlayers::Setup().roles, [&](const RoleDef& role) {
          return std::ranges::count(role.does.clues, id) > 0;
        });
    // A clue that is given passes even if it isn't among those here. One that isn't given passes
    // only if it is here and its kind isn't Script, since a clue of that kind doesn't turn up
    // without being given.
    return isGiven || (found != here.end() && found->kind != SceneClue::Script) ? "" : "check.task.noClue";
  }
  void Defaults(TaskCondition& condition) const override {
    TaskConditions::Choose(condition, &TaskCondition::target, All());
  }
};

// Something of the space was photographed, or scanned. Whoever asks for that gives learners the tool: it joins those of
// the space, and comes with the task.
class SubjectCondition : public ITaskCondition {
 public:
  virtual const char* Tool() const = 0;
  virtual TaskConditions::Options Subjects() const = 0;
  void Begin(const TaskCondition&, bool) const override {
    // A tool that is already there isn't set again.
    if (!QueltKit::HasTool(Tool())) QueltKit::SetToolHere(Tool(), true);
  }
  std::string OpenKey(const TaskCondition&) const override {
    // For the photo task the key is "objectives.open.photo". It is empty while the person lacks
    // the tool.
    return QueltKit::HasTool(Tool()) ? "objectives.open." + std::string(Id()) : "";
  }
  // What lies in a bag isn't seen.
  void Open(const TaskCondition& condition) const override {
    const QueltItem* item = ItemOf(condition);
    // ItemOf gives null for a subject that is no item. The notice below reads the item's name, so
    // a default TakenItem must not count as mine.
    const TakenItem taken = item ? TakenItem::Of(*item) : TakenItem();
    // The notice only explains why the thing can't be seen; the tool is opened all the same.
    if (taken.isMine) UI::PlayNotice::ShowKeyWith("kit.subject.carried", UI::ToastKind::Info, {item->Name()});
    (*QueltKit::OpenAsked)(Tool());
  }
  std::string Problem(const TaskCondition& condition) const override {
    const KitSettings* kit = KitSettings::Now();
    // A subject that this tool can't use is one of two cases. If Only finds nothing either, the
    // target no longer exists; otherwise it exists, but can't be photographed or scanned.
    if (!std::ranges::count(Subjects(), condition.Target(), &CreatorPick::Option::id))
      return GuideTargets::Only(condition.Target()).empty() ? TaskConditions::Gone : "check.task.noSubject";
    // A space without kit settings counts as one without the tool.
    return kit && kit->Has(Tool()) ? "" : "check.task.noTool";
  }
  void BuildFields(Node& page, TaskCondition& condition, const Action<>& changed) const override {
    TaskConditions::Pick(page, {"objectives.field.subject", "items"}, Subjects(), condition.target.value_or(""),
                         Action<const std::string&>([&condition, changed](const std::string& chosen) {
                           condition.target = chosen;
                           // Comes after the target is set, because it looks the item up by it,
                           // and before `changed`, so that listeners hear of the choice once both
                           // steps are done.
                           LetEachTake(condition);
                           changed();
                         }));
  }
  static QueltItem* ItemOf(const TaskCondition& condition) {
    // "object:a7" gives "a7". Without a colon, find returns npos, and adding 1 wraps it to 0, so
    // the whole text is used as the id.
    return QueltItem::Find(condition.Target().substr(condition.Target().find(':') + 1));
  }
  // Nobody sees what somebody else has in their bag.
  static void LetEachTake(const TaskCondition& condition) {
    QueltItem* item = ItemOf(condition);
    // Only an item that exists once needs this: as soon as one person took it, the others would
    // have nothing left to photograph or scan.
    if (item && item->block().IsOnlyOne()) ItemSupply::LetEachTake({item});
  }
  std::string TargetOf(const TaskCondition& condition) const override { return condition.target.value_or(""); }
  std::string Summary(const TaskCondition& condition) const override {
    const std::string target(condition.Target());
    // The name comes from Only and not from Subjects, so a thing that the tool can't use any more
    // is still named in the summary.
    return UI::QueltLoc::Get("objectives.sum." + std::string(Id()),
                             {TaskConditions::NameOf(GuideTargets::Only(target), target)});
  }
  void Defaults(TaskCondition& condition) const override {
    // The draft is saved only if the tool was missing. Otherwise the settings stay as they are.
    if (Draft<KitSettings> kit = KitSettings::Edit(); !kit->Has(Tool())) {
      // This has to be asked before the tool is added, as the list isn't empty afterwards. A space
      // that already had tools keeps its way of handing them out.
      if (kit->tools.empty()) kit->available = KitSettings::ByScript;  // nobody wanted one before
      kit->tools.emplace_back(Tool());
      KitSettings::Save(kit);
    }
    TaskConditions::Choose(condition, &TaskCondition::target, Subjects());
    // Reads the target that Choose has just set, so it must come after it.
    LetEachTake(condition);
  }
};

class PhotoCondition final : public SubjectCondition {
  const char* Tool() const override { return KitSettings::Camera; }
  // The same choice as in the list for photo blocks, so a task can't offer a subject that the
  // blocks don't know.
  TaskConditions::Options Subjects() const override { return ForPhotos(); }
  std::string_view Id() const override { return "photo"; }
  std::string_view Icon() const override { return "photo_camera_lg"; }
  bool Met(const TaskCondition& condition, const ObjectiveCheck&) const override {
    // One photo of the subject is enough.
    return QueltKit::PhotosOf(condition.target.value_or("")) > 0;
  }
};

class ScanCondition final : public SubjectCondition {
  const char* Tool() const override { return KitSettings::Scanner; }
  TaskConditions::Options Subjects() const override { return ForScans(); }
  std::string_view Id() const override { return "scan"; }
  std::string_view Icon() const override { return "scan"; }
  bool Met(const TaskCondition& condition, const ObjectiveCheck&) const override {
    return QueltKit::HasScanned(condition.target.value_or(""));
  }
};

// The argument isn't looked at, since all clues of a notebook have the same holder.
HeldBy HolderOfNotebook(const std::string&) {
  const KitSettings* kit = KitSettings::Now();
  // The setting for teams isn't enough by itself: while the space has no teams, or no kit
  // settings, the notebook belongs to the person.
  const bool ofTeam = kit && kit->notebook == KitSettings::PerTeam && !QueltPlayers::Setup().teams.empty();
  return ofTeam ? HeldBy::TeamOrPerson : HeldBy::Person;
}

}  // namespace

void KitParts::AddBlocks() {
  // The reporters below refer to these lists by the same keys, so a key has to be changed in both
  // places.
  RecordLists::Add("creator.clues", &Clues, "flow.kit.unknownClue");
  RecordLists::Add("creator.kit_tools", &Tools, "flow.kit.unknownTool");
  RecordLists::Add("creator.clue_categories", &Categories, "flow.kit.unknownCategory");
  RecordLists::Add("creator.kit_subjects", [] { return Named(ForPhotos()); }, "flow.kit.unknownSubject");
  RecordLists::Add("creator.kit_scans", [] { return Named(ForScans()); }, "flow.kit.unknownSubject");
  // The parameter names stand in the order of the function's own parameters after the run. Whoever
  // reorders one must reorder the other.
  BlockCommandRegistry::Register("kit_add_clue", {"clue", "audience"}, &AddClue);
  BlockCommandRegistry::Register("kit_remove_clue", {"clue", "audience"}, &RemoveClue);
  BlockCommandRegistry::Register("kit_tool", {"action", "tool", "audience"}, &GiveTool);
  BlockCommandRegistry::Register("kit_open", {"tool", "audience"}, &OpenKit);
  BlockCommandRegistry::Register<ClueFound>("trigger_kit_clue");
  BlockCommandRegistry::Register<PhotoTaken>("trigger_kit_photo");
  BlockCommandRegistry::Register<ThingScanned>("trigger_kit_scan");
  BlockCommandRegistry::Register<CategoryComplete>("trigger_kit_category");
  BoolReporters::Register(
      "reporter_kit_has_clue", [](const RoomPlayer* who, const std::string& clue) { return QueltKit::Has(who, clue); },
      "creator.clues");
  ValueReporters::Register(
      "reporter_kit_clues",
      [](const RoomPlayer* who, const std::string& category) {
        // The word "any" belongs to the lists in this code. Count gets an empty category in its
        // place.
        return static_cast<float>(QueltKit::Count(category == AnyCategory ? "" : category, who));
      },
      "creator.clue_categories");
  // Both reporters read the notebook, so whose value they show depends on who holds it: a person
  // or a team.
  for (const char* block : {"reporter_kit_has_clue", "reporter_kit_clues"}) SharedValues::Add(block, &HolderOfNotebook);
  ValueReporters::Register(
      "reporter_kit_photos",
      [](const RoomPlayer* who, const std::string& subject) {
        // Another person's count is the one that was shown under the same name and subject by the
        // listener below. It reads as 0 while there is none.
        if (PersonValues::IsOther(who)) return PersonValues::Of(who, Photos, subject).value_or(0);
        return static_cast<float>(QueltKit::PhotosOf(subject));
      },
      "creator.kit_subjects");
  ValueReporters::Register("reporter_kit_calc", [](const RoomPlayer* who, const std::string&) {
    // Oneself and others are read in the same way here, with 0 while no sum is known.
    return PersonValues::Of(who, QueltKit::LastSum, "").value_or(0);
  });
  // A photo of two subjects shows two values. Each is the full count and not an increase, so
  // showing it again doesn't add to it.
  QueltKit::PhotoTaken->Listen(Action<const NotePhoto&>([](const NotePhoto& photo) {
    for (const std::string& subject : photo.subjects)
      PersonValues::Show(Photos, subject, static_cast<float>(QueltKit::PhotosOf(subject)));
  }));
  BuildsOn::Add("kit", {"reporter_kit_"});
  TaskConditions::Register<ClueCondition>();
  TaskConditions::Register<PhotoCondition>();
  TaskConditions::Register<ScanCondition>();
}

}  // namespace Quelt::Creator
