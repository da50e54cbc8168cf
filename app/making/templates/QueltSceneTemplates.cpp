/*
 * Saves the open scene as a template, lists and publishes templates, and puts a template or a new
 * activity into the open scene. Apply downloads a template, gives it fresh ids and hands it to
 * Place. Place brings surroundings and objects, saves the scene and only then writes the script
 * pages; if an object or the save fails, it takes back the objects it placed, here and in the
 * backend. Pages that act as they start wait in a list for each room until the editing ends.
 */
#include "app/making/templates/QueltSceneTemplates.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/UserData.h"
#include "app/blocks/language/values/VariablesManager.h"
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/pages/WorkspaceEditSync.h"
#include "app/making/documents/QueltFlowUses.h"
#include "app/making/documents/QueltFlowWriter.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/library/QueltLibraryFiles.h"
#include "app/making/saving/SceneSaver.h"
#include "app/making/templates/SceneTemplate.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/nodes/PlacesInSettings.h"
#include "base/Log.h"
#include "base/PerRoom.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"
#include "rooms/web/UrlPart.h"
#include "rooms/web/WebRequest.h"

namespace Quelt::Creator {

namespace {

constexpr int MostListed = 100;
constexpr double MostOfAFrame = 0.008;  // seconds

using Saved = QueltSceneTemplates::Saved;

// This JSON is kept as the description of the library entry. List reads the same two keys back, so
// both places have to change together.
std::string About(const std::string& line, bool isPublic) {
  return WriteJson(
      {{"line", line}, {"visibility", isPublic ? QueltSceneTemplates::Public : QueltSceneTemplates::Private}});
}

Task<std::shared_ptr<const SceneTemplate>> Download(std::string link) {
  auto request = Make<WebRequest>("GET", std::move(link));
  co_await ApiConnection::SendWatched(request);
  // Null stands for a failed request, and Apply gives up on it.
  co_return request->error.empty() ? SceneTemplate::Read(request->body) : nullptr;
}

// Each person has documents of their own: the scene uses copies of those that somebody else's template names.
Task<SceneTemplate::Swaps> CopyDocuments(std::vector<SceneTemplate::Document> documents) {
  SceneTemplate::Swaps copies;
  for (const SceneTemplate::Document& one : documents) {
    const auto reply = co_await QueltCreatorApi::Post("Library/duplicate/" + one.kind + "/" + one.id, Json::object());
    // Only a good reply with an id gives a swap. A copy that fails is left out and does not stop
    // the others.
    if (const std::string id = TextOf(reply.data, "id"); reply.ok && !id.empty()) copies[one.id] = id;
  }
  co_return copies;
}

// Adds variables that all scripts share. One that the scene has keeps its value.
void ShareVariables(const std::vector<UnifiedVariable>& variables) {
  SceneVariablesManager& known = SceneVariablesManager::Instance();
  for (const UnifiedVariable& one : variables) {
    // Also keeps a variable from being added twice when several reserved pages name it.
    if (known.GetVariableByKey(one.Key)) continue;
    known.AddVariable(one.Key, Variable::Word::Type(one.Type), one.Default);
    if (!WorkspaceEditSync::Instance) continue;
    WorkspaceEditSync::Instance->BroadcastVariableCrud({.PageId = std::string(ReservedPageIds::SceneScope),
                                                        .Op = "create",
                                                        .Key = one.Key,
                                                        .VarType = one.Type,
                                                        .DefaultValue = one.Default});
  }
}

// Scripts that came with things: who takes those back takes them, too.
class NewScripts final : public Quelt::Editing::IEditCommand {
 public:
  explicit NewScripts(std::vector<Ref<PageData>> pages) : pages_(std::move(pages)) {}
  std::string Describe() const override { return "add scripts"; }
  bool IsStaleFor(bool) const override { return false; }
  // Pages move from pages_ to kept_ here, and back in Redo. Without a PageManager pages_ stays as
  // it is. A page that was deleted by hand since then is skipped, and Redo does not bring it back.
  void Undo() override {
    PageManager* all = PageManager::Instance.Get();
    kept_.clear();
    for (const Ref<PageData>& page : all ? std::exchange(pages_, {}) : std::vector<Ref<PageData>>()) {
      if (!page) continue;
      // Before the page is stopped and deleted: afterwards neither its document nor whether it ran
      // could be read.
      if (auto document = all->Document(page->Id)) kept_.push_back({*std::move(document), page->IsExecuting});
      all->StopPage(*page);
      if (all->Pages().size() < 2) all->CreatePage();  // there is always one
      all->DeletePage(*page);
    }
  }
  void Redo() override {
    for (const auto& [document, ran] : std::exchange(kept_, {}))
      pages_.push_back(QueltFlowWriter::AddPage(document, ran));
  }

 private:
  std::vector<Ref<PageData>> pages_;
  std::vector<std::pair<UnifiedPageDocument, bool>> kept_;  // and whether it ran
};

// Pages that came with things and do something as they start: not amid the editing, but once it ends.
PerRoom<std::vector<Ref<PageData>>> waitingPages;

// A page that somebody starts by hand leaves the list, so it is not started once more when the
// editing ends.
void HearPage(PageData& page) { std::erase(*waitingPages, &page); }

void StartWaitingPages(bool editing) {
  if (editing || !PageManager::Instance) return;
  // The list is emptied before the loop, because ExecutePage can lead to HearPage, which erases
  // from it; going through the list itself would break.
  for (const Ref<PageData>& page : std::exchange(*waitingPages, {})) {
    // Looked at anew, since the page may have been deleted, started or set not to start by itself
    // during the editing.
    if (page && page->AutoStart && !page->IsExecuting) PageManager::Instance->ExecutePage(*page);
  }
}

std::vector<Ref<PageData>> WritePages(const SceneTemplate& scene, const std::string& name) {
  std::vector<Ref<PageData>> written;
  std::vector<UnifiedPageDocument> pages = scene.Pages();
  // Shared variables come first, in a loop of their own, because a page written below may run at
  // once and use them.
  for (const UnifiedPageDocument& page : pages) {
    if (ReservedPageIds::IsReserved(page.PageId)) ShareVariables(page.Variables);
  }
  for (UnifiedPageDocument& page : pages) {
    // Reserved pages only bring their variables, and a page without blocks has nothing to run.
    if (ReservedPageIds::IsReserved(page.PageId) || page.Roots.empty()) continue;
    const bool waits =
        std::ranges::find(page.Roots, "events_when_page_starts", &UnifiedBlock::Type) != page.Roots.end();
    // Without a value AutoStart counts as true. Such a page runs at once if no root is the
    // page-start block; with that block it is added idle and waits. With AutoStart false it does
    // neither.
    const bool starts = page.AutoStart.value_or(true);
    if (page.PageName.empty()) page.PageName = name;
    written.push_back(QueltFlowWriter::AddPage(std::move(page), starts && !waits));
    if (starts && waits) QueltSceneTemplates::StartAfterEditing(written.back());
  }
  // Whoever looks for its scripts finds them open.
  if (!written.empty() && written.front()) PageManager::Instance->SwitchToPage(*written.front());
  return written;
}

// An empty scene gets the surroundings of the template, and then everything stands in them as it did. Without the right
// to change the scene itself, its maker gets the things alone.
Task<bool> BringSurroundings(std::string place) {
  // Goes on only if the template names a place and the scene has none. An activity carries the
  // scene's own place as its env, so one of the two tests ends it here. False makes the caller
  // shift the things instead.
  if (place.empty() || !SceneTemplate::Place().empty()) co_return false;
  const auto reply = co_await QueltCreatorApi::Post(
      "/scenes/edit", {{"Id", std::to_string(QueltOrganizer::SceneId())}, {"environnementUnity", place}});
  const Own<SceneMaker> maker(SceneMaker::Instance.Get());
  if (!reply.ok || !maker) co_return false;
  co_await maker->SpawnEnvironmentIfMissing({.identifier = place, .scaleX = "1", .scaleY = "1", .scaleZ = "1"});
  co_return true;
}

// The backend may have got some of it before the line went. It must not come back with the next save.
Task<> Withdraw(std::vector<std::string> ids, std::string scene) {
  constexpr float Longest = 30;  // seconds between two tries
  TP gone;
  for (const std::string& id : ids) {
    // The ids do not tell which kind of element each was, so every id goes into all three lists.
    gone.Documents.emplace_back().randomNumber = id;
    gone.Textes.emplace_back().randomNumber = id;
    gone.ElementsEnvironnement.emplace_back().randomNumber = id;
  }
  const Json request = Record::ToTree(gone);
  // Waits 1, 2, 4, 8 and 16 seconds, then 30 each time. Any reply that comes through ends it, a
  // refusal too; only a lost one is tried again.
  for (float pause = 1;; pause = std::min(pause * 2, Longest)) {
    const auto reply = co_await QueltCreatorApi::Post("/scenes/deleteObjects/" + scene, request);
    if (!reply.Lost()) co_return;
    co_await RealSeconds(pause);
  }
}

}  // namespace

void QueltSceneTemplates::Boot() {
  // Without this the pages that StartAfterEditing collects would stay idle.
  QueltEditPresenter::Made->Listen(Action<QueltEditPresenter&>(
      [](QueltEditPresenter& editor) { editor.Session().EditingChanged.Listen(&editor, &StartWaitingPages); }));
}

void QueltSceneTemplates::StartAfterEditing(Ref<PageData> page) {
  // Callers may pass on what AddPage gave without a check of their own.
  if (!page || !PageManager::Instance) return;
  waitingPages->push_back(std::move(page));
  PageManager::Instance->OnPageExecutionChanged.Listen(&HearPage);
}

bool QueltSceneTemplates::CanSave() {
  const UserData* user = UserData::Instance.Get();
  return user && user->isLoggedIn && user->isAdmin;
}

// ---- what there is

Task<std::optional<std::vector<Saved>>> QueltSceneTemplates::List() {
  std::vector<Saved> all;
  const auto own = co_await QueltCreatorApi::Get("libraries?type=DATA&limit=" + std::to_string(MostListed) +
                                                 "&folder=" + UrlPart(Folder));
  for (const Json& item : own.data) {
    // A description that cannot be read as JSON does not drop the entry: it falls back to the
    // default and counts as private.
    const Json about = ReadJson(TextOf(item, "description")).OrDefault();
    all.push_back({IntOf(item, "id"), TextOf(item, "titre"), TextOf(about, "line"), TextOf(item, "fichier"),
                   TextOf(about, "visibility") == Public, true});
  }
  const auto others = co_await QueltCreatorApi::Get("Templates/list");
  // No value means that a reply was lost, which ShowSaved tells apart from an empty list. Half a
  // list is not given out.
  if (own.Lost() || others.Lost()) co_return std::nullopt;
  for (const Json& item : others.data) {
    const int row = IntOf(item, "id");
    // One's own public templates can come in both replies. The first entry stays, since it is
    // marked as `mine` and so keeps its menu.
    if (std::ranges::find(all, row, &Saved::row) != all.end()) continue;
    all.push_back({row, TextOf(item, "name"), TextOf(item, "line"), TextOf(item, "url"), true, false});
  }
  co_return all;
}

Task<QueltSceneTemplates::Problem> QueltSceneTemplates::Save(std::string name, std::string line, bool makePublic) {
  constexpr Problem Failed = "templates.save.failed";
  SceneSaver* saver = SceneSaver::Instance.Get();
  // The scene is read for the template only after it has saved and WhenHere has succeeded.
  if (!saver || !co_await saver->SaveLatest()) co_return Failed;
  if (!co_await QueltFlowUses::WhenHere(QueltOrganizer::SceneId())) co_return Failed;
  const SceneTemplate scene = SceneTemplate::OfThisScene();
  // Stored as private at first, whatever makePublic says. If making it public then fails, the
  // template is still there for its owner, and the returned key tells of the problem.
  const QueltLibraryFiles::Stored stored = co_await QueltLibraryFiles::Store({.name = std::string(FileName),
                                                                              .bytes = Record::Write(scene),
                                                                              .type = "DATA",
                                                                              .mime = "application/json",
                                                                              .folder = std::string(Folder),
                                                                              .title = name,
                                                                              .description = About(line, false)});
  if (!stored) {
    Log::Warning("[QueltSceneTemplates] Not saved: " + stored.why);
    co_return Failed;
  }
  if (!makePublic) co_return Problem();
  co_return co_await SetPublic({IntOf(*stored, "id"), name, line, TextOf(*stored, "fichier"), false, true}, true);
}

Task<QueltSceneTemplates::Problem> QueltSceneTemplates::SetPublic(Saved scene, bool on) {
  const auto reply = co_await (
      on ? QueltCreatorApi::Post("Templates/save",
                                 {{"id", scene.row}, {"name", scene.name}, {"line", scene.line}, {"url", scene.url}})
         : QueltCreatorApi::Post("Templates/delete/" + std::to_string(scene.row), Json::object()));
  // The description changes only after the public list did, so a refusal here leaves it as it was.
  if (!reply.ok) co_return Problem(on ? "templates.public.notYet" : "templates.save.failed");
  const auto said = co_await QueltLibraryFiles::Describe(scene.row, scene.name, About(scene.line, on));
  co_return said ? Problem() : Problem("templates.save.failed");
}

Task<> QueltSceneTemplates::Delete(Saved scene) {
  // The public entry goes before the file that it points to.
  if (scene.isPublic) co_await QueltCreatorApi::Post("Templates/delete/" + std::to_string(scene.row), Json::object());
  co_await QueltLibraryFiles::Delete(scene.row);
}

// ---- using one

Task<bool> QueltSceneTemplates::Apply(Saved saved) {
  std::shared_ptr<const SceneTemplate> read = co_await Download(saved.url);
  if (!read) {
    Log::Warning("[QueltSceneTemplates] The template could not be read.");
    co_return false;
  }
  // With fresh ids, using the same template twice does not give two elements one id.
  SceneTemplate scene = read->With(read->FreshIds());
  // Documents of one's own template are used as they are, without copies.
  if (!saved.mine) scene = scene.With(co_await CopyDocuments(scene.Documents()));
  const auto ready = std::make_shared<const SceneTemplate>(std::move(scene));
  if (!co_await Place(ready, saved.name)) co_return false;
  // Only now, since a template that failed to go in uses nothing here.
  for (const SceneTemplate::Document& one : ready->Documents()) QueltOrganizer::UsedHere(one.kind, one.id);
  co_return true;
}

Task<bool> QueltSceneTemplates::Place(std::shared_ptr<const SceneTemplate> scene, std::string name) {
  const Own<SceneMaker> maker(SceneMaker::Instance.Get());
  if (!maker || !SceneSaver::Instance || !PageManager::Instance) co_return false;
  const QueltEditRecorder::Together oneEntry;
  co_await SceneSaver::WhenFree();  // or a part of it would be kept, though the rest may fail
  std::vector<Ref<RuntimeMadeObject>> placed;
  std::string missing;
  // In the template's own surroundings everything keeps its place; in others all of it moves by
  // one shift.
  const Vector3 shift = co_await BringSurroundings(scene->env) ? Vector3() : scene->Shift();
  // The room may have been left during the waits above.
  if (maker->Ended()) co_return false;
  double begun = Clock::SinceStart();
  for (const SceneTemplate::Element& element : scene->objects) {
    const auto holds = [&](const RuntimeMadeObject* other) {
      return QueltRecords::Read(*other, *element.one).has_value();
    };
    // An element with `one` set is left out if something in the scene already answers to it. What
    // this loop has placed counts too, if it is listed by then.
    if (element.one && std::ranges::any_of(*RuntimeMadeObject::All, holds)) continue;
    std::shared_ptr<IQueltRecord> record = element.Record();
    if (!record) continue;
    // With a shift of (2, 0, 1), a thing at (3, 0, 4) lands at (5, 0, 5). Positions inside its
    // settings get the same shift, or they would still point to the old places. What lies at or
    // below Hidden does not move.
    if (Quelt::Editing::EditPose pose = QueltObjectRecord::PoseOf(*record); pose.Position.y > SceneTemplate::Hidden) {
      pose.Position = pose.Position + shift;
      QueltObjectRecord::SetPose(*record, pose);
      Json properties = QueltBlob::Parse(record->RecordProps());
      (*PlacesInSettings::Shifting)(properties, shift);
      if (!properties.empty()) record->SetRecordProps(QueltBlob::Write(properties));
    }
    // Also kept when it is empty: the last entry then tells that the loop broke off.
    placed.push_back(co_await maker->PlaceNew(std::move(record)));
    if (!placed.back()) missing = element.name;
    if (maker->Ended()) co_return false;  // the room was left, and all that stood in it is gone
    if (!placed.back()) break;
    // Lets a frame pass once 8 ms are used up, so that a large template does not hold up the
    // picture. With elements of 3 ms each, that is after the third.
    if (Clock::SinceStart() - begun < MostOfAFrame) continue;
    co_await NextFrame();
    if (maker->Ended()) co_return false;
    begun = Clock::SinceStart();
  }
  // The loop stops at the first failure, so only the last entry can be empty. No entries at all is
  // fine: the template may hold only scripts.
  const bool whole = placed.empty() || placed.back();
  co_await SceneSaver::WhenFree();  // what began meanwhile is without what is new
  // The saver is looked up again, as it may have gone during the waits.
  if (whole && SceneSaver::Instance && co_await SceneSaver::Instance->SaveLatest()) {
    // Pages are written only after the save, so the way back below has objects alone to remove.
    // The command joins the same entry, and one undo takes back things and scripts.
    oneEntry.Add(Make<NewScripts>(WritePages(*scene, name)));
    co_return true;
  }
  Log::Warning("[QueltSceneTemplates] " + (whole ? "The scene did not save." : "Could not place " + missing));
  const QueltEditRecorder::Quietly undone;
  std::vector<std::string> ids;
  for (const Ref<RuntimeMadeObject>& element : placed) {
    if (!element) continue;
    // Read before the delete, because Withdraw needs the id afterwards.
    ids.push_back(element->objectApiID);
    element->OnClickDelete();
  }
  // Not waited for: it may go on trying for long, while the caller can show the failure now. It
  // gets the scene's id as it is at this moment, as another scene may be open by a later try.
  if (!ids.empty()) Withdraw(std::move(ids), std::to_string(QueltOrganizer::SceneId())).Forget();
  co_return false;
}

}  // namespace Quelt::Creator
