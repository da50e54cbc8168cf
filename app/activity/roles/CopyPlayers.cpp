/*
 * Brings the roles, teams and rules of another scene in the same space into the open setup panel.
 * Open shows the window and List fills it with a button for each other scene. Copy fetches the
 * chosen scene, finds the setup among its elements, asks before replacing anything, and hands it
 * to the panel. Each wait on the server or on an answer can outlast the window or the panel, so
 * both methods look again before they go on.
 */
#include "app/activity/roles/CopyPlayers.h"

#include "app/backend/client/QueltCreatorApi.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/scene/SceneMaker.h"

namespace Quelt::Creator {

using UI::QueltToasts;
using UI::ToastKind;

namespace {

PerRun<Own<CopyPlayers>> copying;

std::string SceneId() {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  return maker && maker->myTP ? maker->myTP->Id.value_or("") : "";
}

// The first element of the scene that keeps roles. None where there is none, or where it can't be read.
std::optional<PlayersSetup> Find(const Json& details) {
  // The key has to stay spelled like this: it is how the server names the list.
  const Json& texts = PartOf(details, "Textes");
  if (!texts.is_array()) return std::nullopt;
  for (const Json& text : texts) {
    const Json& properties = PartOf(text, "properties");
    // The properties may come as text or as an object. Block searches text, so an object is
    // written out first.
    const std::string written = properties.is_string() ? properties.get<std::string>() : WriteJson(properties);
    if (const auto block = QueltBlob::Block(written, PlayersSetup::Block)) {
      Reading<PlayersSetup> read = Record::Read<PlayersSetup>(*block, Record::Blocks);
      return read ? std::optional(std::move(*read)) : std::nullopt;
    }
  }
  return std::nullopt;
}

}  // namespace

void CopyPlayers::Close() { CreatorModal::LetGo(std::exchange(*copying, nullptr), &CopyPlayers::modal_); }

void CopyPlayers::Open(QueltPlayerSetupPanel& panel) {
  Close();
  copying = Make<CopyPlayers>();
  CopyPlayers& copy = **copying;
  copy.panel_ = panel;
  copy.modal_ = CreatorUI::MakeModal("QueltCopyPlayers", "players.copy.title", 620);
  copy.modal_->Closing.Listen(Action<>(&Close));
  CreatorUI::Hint(*copy.modal_->body, "players.copy.hint");
  copy.scenes_ = CreatorUI::Column(*copy.modal_->body, "Scenes", 8).node();
  CreatorUI::Spring(*copy.modal_->footer);
  CreatorUI::Button(*copy.modal_->footer, "common.cancel", ButtonVariant::Secondary, "", Action<>(&Close));
  copy.modal_->Show(true);
  // Started last, because it writes into scenes_.
  copy.List().Forget();
}

Task<> CopyPlayers::List() {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  const std::string space = maker && maker->myTP ? maker->myTP->idTp.value_or("") : "";
  if (space.empty()) {
    CreatorUI::Hint(*scenes_, "players.copy.none");
    co_return;
  }
  CreatorUI::Hint(*scenes_, "players.copy.loading");
  const QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Post("scenes/getAll", {{"Id", space}});
  // The window was closed while the list was loading.
  if (!scenes_) co_return;
  CreatorUI::Clear(*scenes_);
  if (!reply.ok) {
    CreatorUI::Hint(*scenes_, "players.copy.failed");
    co_return;
  }
  bool any = false;
  for (const Json& scene : reply.data.is_array() ? reply.data : Json::array()) {
    const std::string id = TextOf(scene, "Id");
    // A scene isn't offered to itself.
    if (!scene.is_object() || id == SceneId()) continue;
    QueltButton& button = CreatorUI::Button(*scenes_, "", ButtonVariant::Secondary, "content_copy",
                                            {this, [this, id] { Copy(id).Forget(); }});
    UI::QueltUIFactory::FillWidth(button);
    // A scene without a title is shown by its id: "7" becomes "#7".
    button.label->SetTags(false).SetText(TextOf(scene, "Titre", "#" + id));
    any = true;
  }
  if (!any) CreatorUI::Hint(*scenes_, "players.copy.noScenes");
}

// Empties what the roles hold on controls, gates and objectives, and returns how much that was.
// Controls and gates count singly, a role's objectives as one: 2 controls, 1 gate and 3 objectives
// make 4.
int CopyPlayers::DropLinks(PlayersSetup& setup) {
  size_t dropped = 0;
  for (RoleDef& role : setup.roles) {
    dropped += role.can.controls.size() + role.can.gates.size() + !role.does.objectives.empty();
    role.can.controls.clear();
    role.can.gates.clear();
    role.does.objectives.clear();
  }
  return static_cast<int>(dropped);
}

// Takes the id by value, since the button it came from may go during the wait.
Task<> CopyPlayers::Copy(std::string scene) {
  const QueltCreatorApi::Reply reply =
      co_await QueltCreatorApi::Post("scenes/detailsScene/" + scene, {{"Id", scene}, {"limit", 99999}, {"page", 1}});
  // Compares addresses only and reads no member, so it has to be asked before anything else of
  // this window is used.
  const auto wanted = [this] { return copying->Get() == this; };  // else the answer comes too late
  if (!wanted()) co_return;
  std::optional<PlayersSetup> found = reply.ok ? Find(reply.data) : std::nullopt;
  if (!found) {
    // Tells a scene without a readable setup apart from a request that failed.
    QueltToasts::ShowKey(reply.ok ? "players.copy.nothing" : "players.copy.failed", ToastKind::Warning);
    co_return;
  }
  // It takes the place of all that is here.
  const PlayersSetup& here = panel_ ? panel_->Setup() : *found;
  // People known in advance don't bring up the question, because they are kept below.
  if (here.HasRoles() || here.HasTeams() || !here.scoring.is_null()) {
    const std::string title = QueltLoc::Get("players.copy.replaceTitle"),
                      message = QueltLoc::Get("players.copy.replaceBody"),
                      confirm = QueltLoc::Get("players.copy.replace"), cancel = QueltLoc::Get("common.cancel");
    if (co_await UI::QueltPopup::Ask(
            {.title = title, .message = message, .confirm = confirm, .cancel = cancel, .destructive = true}) !=
        UI::Answer::Yes)
      co_return;
  }
  // The question was another wait, so both are checked again.
  if (!panel_ || !wanted()) co_return;
  const int dropped = DropLinks(*found);
  // The presets here are saved into the copy first, since the next line replaces the whole setup,
  // and them with it.
  found->assign.preset = panel_->Setup().assign.preset;
  panel_->Setup() = std::move(*found);
  panel_->Changed(true);
  QueltToasts::ShowKey("players.copy.done", ToastKind::Success);
  if (dropped) QueltToasts::Show(QueltLoc::Plural("players.copy.dropped", dropped, {dropped}));
  // Comes last, because it gives up this very object.
  Close();
}

}  // namespace Quelt::Creator
