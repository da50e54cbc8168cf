/*
 * Runs the one dialog for the visibility of a space or a scene. OpenSpace and OpenScene get an
 * empty sheet from Begin, give it its record and draw it; the backend's answer about scenes or
 * approval then changes the fields and draws again. Draw refills body and footer as a whole, while
 * typing a password goes through Refresh alone, which sets the save button and the status line.
 * Save sends the choice, and Saved either keeps the sheet ready for another try or starts the
 * choice over from the record and tells the opener through changed_.
 */
#include "app/making/portal/QueltVisibilitySheet.h"

#include "app/backend/client/QueltCreatorApi.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CloseButton.h"
#include "app/interface/panels/Halves.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/making/portal/ApprovalParts.h"
#include "app/making/portal/MySceneLister.h"
#include "app/making/portal/MyTpLister.h"
#include "app/making/portal/QueltApprovalSheet.h"
#include "base/Log.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Approval {

using namespace ApprovalParts;
using Creator::ButtonVariant;
using Creator::ControlSize;
using Creator::QueltLoc;
using Factory = UI::QueltUIFactory;
using Visibility = QueltSceneVisibility;
using Approvals = QueltSceneApproval;

namespace {
// The sheet that is open now, or null. Begin fills it, Close empties it.
PerRun<Own<QueltVisibilitySheet>> visibilitySheet;
}

// Returns a sheet that has no record yet: the caller must set space_ or scene_ before Draw, as the
// drawing takes one of them for granted. An earlier sheet is closed first, so title must not hang
// on that sheet alone; the callers hold the record themselves.
QueltVisibilitySheet& QueltVisibilitySheet::Begin(bool forSpace, std::string_view title, Action<> changed) {
  Close();
  auto sheet = Make<QueltVisibilitySheet>();
  sheet->changed_ = std::move(changed);
  sheet->choice_ = Make<VisibilityChoice>(forSpace);
  sheet->modal_ = CreatorUI::MakeModal(
      "QueltVisibility", forSpace ? "visibility.title.space" : "visibility.title.scene", Width, 0, true, Order);
  // When the window is closed by its own means, the sheet has to leave visibilitySheet too.
  sheet->modal_->Closing.Listen(Action<>(&QueltVisibilitySheet::Close));
  sheet->modal_->About(title);
  visibilitySheet = sheet;
  return *sheet;
}

// The record comes by value because the call may start from a sheet that Begin closes. The first
// drawing says that the scenes are loading, and LoadScenes draws again when it has them.
void QueltVisibilitySheet::OpenSpace(Space space, Action<> changed) {
  if (!space) return;
  QueltVisibilitySheet& sheet = Begin(true, space->Titre, std::move(changed));
  sheet.choice_->Begin(Visibility::OfSpace(*space));
  sheet.space_ = std::move(space);
  sheet.Draw();
  sheet.modal_->HangInMiddle(ScenesHeight);
  sheet.modal_->Show(true);
  sheet.LoadScenes().Forget();
}

// Without returnTo there is no way back in the window. Until LoadApproval has its answer, the
// listing is drawn from what the scene's record says.
void QueltVisibilitySheet::OpenScene(Scene scene, Action<> changed, Action<> returnTo) {
  if (!scene) return;
  QueltVisibilitySheet& sheet = Begin(false, scene->Titre.value_or(""), std::move(changed));
  sheet.choice_->Begin(Visibility::OfScene(*scene), Visibility::IsProtected(*scene));
  sheet.scene_ = std::move(scene);
  if (returnTo) Creator::WayBack::ToPage(*sheet.modal_, "share.back", {&sheet, &QueltVisibilitySheet::Back});
  sheet.back_ = std::move(returnTo);
  sheet.Draw();
  sheet.modal_->HangInMiddle();
  sheet.modal_->Show(true);
  sheet.LoadApproval();
}

void QueltVisibilitySheet::Close() {
  // The slot is emptied before the window is let go, so a second Close on the way finds null and
  // not a sheet that is half gone.
  Creator::CreatorModal::LetGo(std::exchange(*visibilitySheet, nullptr), &QueltVisibilitySheet::modal_);
}
bool QueltVisibilitySheet::IsOpen() { return *visibilitySheet && (*visibilitySheet)->modal_->IsShown(); }

void QueltVisibilitySheet::Back() {
  // Copied out because Close lets go of the sheet that owns back_. After Close no member may be
  // used here.
  const Action<> back = back_;
  Close();
  back();
}

// ---- what the backend knows

Task<> QueltVisibilitySheet::LoadScenes() {
  // The dialog may be closed while the request is under way; self is then empty, and the coroutine
  // ends without touching a member.
  const Ref<QueltVisibilitySheet> self(this);
  TPScene wanted;
  wanted.Id = space_->Id;
  auto reply = co_await QueltCreatorApi::Post<TPSceneTemplate>("/scenes/getAll", wanted);
  if (!self) co_return;
  scenesFailed_ = !reply;
  // Set after a failure too, with nothing in it. DrawScenes therefore asks for scenesFailed_
  // first, or a failed request would look like a space without scenes. An unset scenes_ means that
  // the answer is still to come.
  scenes_.emplace();
  if (reply) {
    for (TPScene& scene : reply->data.value_or(std::vector<TPScene>{}))
      scenes_->push_back(std::make_shared<TPScene>(std::move(scene)));
  }
  Draw();
}

void QueltVisibilitySheet::LoadApproval() {
  Approvals::Fetch(scene_->Id.value_or(""), {this, [this](const Approvals::Outcome& outcome) {
                                               // A failure is passed over quietly: the dialog goes
                                               // on showing the state from the record.
                                               if (!outcome.ok) return;
                                               approval_ = outcome.state;
                                               // The record is brought up to date before changed_
                                               // runs, since the opener may draw its card from that
                                               // same record.
                                               Approvals::Apply(*scene_, *approval_);
                                               changed_();
                                               Draw();
                                             }});
}

// ---- how it looks

void QueltVisibilitySheet::Draw() { modal_->Refill({this, &QueltVisibilitySheet::Fill}); }

// A scene has its listing in the first half and the choice in the second; a space has the choice
// in the first and its scenes in the second. A scene that does not support the choice gets a card
// with a notice in its place.
void QueltVisibilitySheet::Fill() {
  const Creator::Halves halves = Creator::Halves::In(*modal_->body);
  if (scene_) DrawListing(halves.first);
  Node& body = scene_ ? halves.second : halves.first;
  CreatorUI::Overline(body, space_ ? "visibility.who.space" : "visibility.who.scene");
  if (Editable()) {
    choice_->Draw(body, false, {this, &QueltVisibilitySheet::Draw}, {this, &QueltVisibilitySheet::Refresh});
  } else {
    Box& card = CreatorUI::Card(body, "NotYet");
    CreatorUI::Label(card, "visibility.scene.notYet", TextRole::BodySmall, ColorRole::TextSecondary).SetWrap(true);
  }
  status_ = Status(body);
  if (space_) DrawScenes(halves.second);
  DrawFooter();
  // Comes last, because it writes to the status line and the save button that this filling has
  // just made.
  Refresh();
}

void QueltVisibilitySheet::DrawListing(Node& body) {
  // The fetched approval goes before the record's own state, here and for the reason below.
  const std::string state = approval_ ? approval_->Status : std::string(Approvals::StateOf(*scene_));
  CreatorUI::Overline(body, "visibility.listing");
  Box& row = CreatorUI::Row(body, "Listing", 10);
  StatePill(row, state);
  CreatorUI::Spring(row);
  const bool notListed = Visibility::OfScene(*scene_) != Visibility::SceneListed, canAsk = Approvals::CanRequest(state),
             asked = approval_ && !approval_->History.empty();
  CreatorUI::Label(
      body, notListed ? "visibility.notListed.noListing" : "approval.line." + std::string(Approvals::Known(state)),
      TextRole::BodySmall, ColorRole::TextSecondary)
      .SetWrap(true);
  const std::string reason = approval_ ? approval_->Reason : scene_->ApprovalReason;
  if ((state == Approvals::Rejected || state == Approvals::Revoked) && !reason.empty())
    Quote(body, "Reason", "approval.reason", reason, true);
  // A scene that is not listed and has no history gets no buttons. With a history it gets the one
  // for requests only. A listed scene that can ask gets the button for asking, and the one for
  // requests beside it if there is a history; a listed scene that cannot ask gets only the one for
  // requests.
  if (!notListed || asked) {
    Box& actions = CreatorUI::Row(body, "ListingActions", 8);
    CreatorUI::Spring(actions);
    const Action<> ask(this, &QueltVisibilitySheet::OpenApproval);
    if (asked || !(notListed || canAsk))
      CreatorUI::Button(actions, "visibility.requests", ButtonVariant::Secondary, "history", ask, ControlSize::Small);
    if (canAsk && !notListed)
      CreatorUI::Button(actions, "visibility.askListing", ButtonVariant::Primary, "send", ask, ControlSize::Small);
  }
}

void QueltVisibilitySheet::DrawScenes(Node& body) {
  CreatorUI::Overline(body, "visibility.scenes");
  if (scenesFailed_)
    return (void)CreatorUI::Label(body, "visibility.scenes.failed", TextRole::BodySmall, ColorRole::Danger);
  if (!scenes_) return (void)CreatorUI::Hint(body, "approval.loading");
  if (scenes_->empty()) return (void)CreatorUI::Hint(body, "visibility.scenes.none");
  // With five scenes of which two are listed, the summary is given 2 and 5.
  const auto listed = std::ranges::count_if(*scenes_, [](const Scene& scene) { return Approvals::IsListed(*scene); });
  CreatorUI::Hint(body, "visibility.scenes.summary", {static_cast<int>(listed), static_cast<int>(scenes_->size())});
  Node* place = &body;
  // Up to three cards stand directly in the half; from the fourth on they go into a scrolling
  // list, so that a long list does not stretch the dialog.
  if (scenes_->size() > 3) {
    CreatorUI::List list = CreatorUI::Scroll(body, "Scenes");
    Factory::Size(list.view, -1, ScenesHeight, 1);
    list.content.node().Get<ColumnLayout>()->SetSpacing(6);
    place = &list.content.node();
  }
  for (const Scene& scene : *scenes_) DrawScene(*place, scene);
}

void QueltVisibilitySheet::DrawScene(Node& parent, const Scene& scene) {
  Box& card = CreatorUI::Card(parent, "Scene", ColorRole::SurfaceSunken, 10, 10, 4);
  Box& top = CreatorUI::Row(card, "Top", 8);
  // Half a phone's screen is too narrow for a name and how things stand in one line.
  Node *words = &top.node(), *states = words;
  if (UI::QueltPhoneSize::IsPhone()) {
    Box& lines = CreatorUI::Column(top, "Lines", 4);
    Factory::Size(lines, 0, -1, 1);
    words = &lines.node();
  }
  Label& title = CreatorUI::Words(*words, scene->Titre.value_or(""), TextRole::BodyStrong);
  title.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(title, 0, -1, 1);
  // The two pointers differ only on a phone, where the pills get a row under the name. Elsewhere
  // name and pills share the top row.
  if (words != states) states = &CreatorUI::Row(*words, "States", 8).node();
  StatePill(*states, Approvals::StateOf(*scene), TextRole::Caption);
  const std::string_view seen = Visibility::OfScene(*scene);
  // Pills tell only what departs from the plain case: a listed scene without a password has just
  // its state.
  if (seen != Visibility::SceneListed)
    TintedPill(*states,
               QueltLoc::Get(seen == Visibility::ScenePrivate ? "visibility.private" : "visibility.scene.unlisted"),
               ColorRole::TextSecondary);
  if (Visibility::IsProtected(*scene))
    TintedPill(*states, QueltLoc::Get("visibility.protected"), ColorRole::TextSecondary);
  // Holds copies and not the sheet, because OpenScene closes this sheet. The way back opens a new
  // one for the same space, with the same changed.
  const Action<> show([scene, space = space_, changed = changed_] {
    OpenScene(scene, changed, Action<>([space, changed] { OpenSpace(space, changed); }));
  });
  CreatorUI::IconButton(top, "Open", "tune", "visibility.scene.open", show, ControlSize::Small, ButtonVariant::Ghost);
}

void QueltVisibilitySheet::DrawFooter() {
  Node& footer = *modal_->footer;
  // The former button went with the former footer. If the scene cannot be edited it stays null,
  // which Refresh checks for.
  saveButton_ = nullptr;
  CreatorUI::Spring(footer);
  const Action<> close(&QueltVisibilitySheet::Close);
  if (!Editable()) return (void)Creator::CloseButton(footer, close);
  CreatorUI::Button(footer, "common.cancel", ButtonVariant::Secondary, "", close);
  saveButton_ =
      CreatorUI::Button(footer, "common.save", ButtonVariant::Primary, "check", {this, &QueltVisibilitySheet::Save});
}

// Saving needs a change, no save under way and no problem. A problem is put into words only once
// something is typed; before that the button is merely off. Otherwise the line warns of people
// inside if the choice closes the place: with 4 inside and a scene newly made private it names 4,
// with nobody inside it is emptied.
void QueltVisibilitySheet::Refresh() {
  const std::string_view problem = choice_->Problem();
  const int inside = (scene_ ? scene_->player_count : space_->player_count).value_or(0);
  if (saveButton_) saveButton_->SetInteractable(Changes() && !saving_ && problem.empty());
  if (!problem.empty() && !choice_->typed.empty())
    Say(status_, QueltLoc::Get(problem), ColorRole::Warning);
  else if (!saving_)
    Say(status_, inside && choice_->Closes() ? QueltLoc::Plural("portal.inside", inside, {inside}) : "",
        ColorRole::Warning);
}

// ---- saving

void QueltVisibilitySheet::Save() {
  // Checked here as well as on the button, so a second call during a save sends nothing.
  if (saving_ || !Changes()) return;
  if (std::string_view problem = choice_->Problem(); !problem.empty())
    return Say(status_, QueltLoc::Get(problem), ColorRole::Danger);
  saving_ = true;
  // With saving_ set this turns the button off and leaves the status line to the message that
  // follows.
  Refresh();
  Say(status_, QueltLoc::Get("visibility.saving"));
  const Visibility::Done done(this, &QueltVisibilitySheet::Saved);
  if (space_)
    Visibility::SaveSpace(space_, choice_->chosen, choice_->typed, done);
  else
    Visibility::SaveScene(scene_, choice_->chosen, choice_->Asks(), choice_->typed, done);
}

void QueltVisibilitySheet::Saved(const Visibility::Outcome& outcome) {
  saving_ = false;
  // Makes Changes true after a failure, even if the choice is put back to what it was: the backend
  // may hold the new value, so the old one must be sendable again.
  unsure_ = !outcome.ok;
  if (unsure_) {
    // Before the message, since Refresh writes to the same line and would wipe it out.
    Refresh();
    return Say(status_, outcome.Words(), ColorRole::Danger);
  }
  // What was saved becomes the new starting point, and the typed password is cleared.
  choice_->Begin(space_ ? Visibility::OfSpace(*space_) : Visibility::OfScene(*scene_),
                 scene_ && Visibility::IsProtected(*scene_));
  changed_();
  TPSLoader::Outdated();
  UI::QueltToasts::ShowKey("visibility.saved", UI::ToastKind::Success);
  Draw();
}

void QueltVisibilitySheet::OpenApproval() {
  const Ref<QueltVisibilitySheet> self(this);
  // The approval sheet may outlast this one. The copied changed still reaches the opener then,
  // while self keeps LoadApproval from running on a sheet that is gone.
  QueltApprovalSheet::Open(scene_, Action<>([self, changed = changed_] {
                             changed();
                             if (self) self->LoadApproval();
                           }));
}

// ---- the button on a card

void QueltVisibilityButton::OnEnable() {
  if (Button* button = node().Get<Button>()) button->clicked.Listen(this, &QueltVisibilityButton::Open);
}
void QueltVisibilityButton::OnDisable() {
  if (Button* button = node().Get<Button>()) button->clicked.Stop(this);
}

// Cards are used again: after a change only the one that still shows the same thing is drawn anew.
void QueltVisibilityButton::Open() {
  if (auto* card = node().Above<SceneElement>(); card && card->sceneData) {
    auto scene = card->sceneData;
    return QueltVisibilitySheet::OpenScene(scene, {card, [card, scene] {
                                                     // Compares the records themselves, not their
                                                     // numbers. The captured pointer keeps the old record
                                                     // alive, so a new one cannot turn up at its address.
                                                     if (card->sceneData == scene) card->ShowBadges();
                                                   }});
  }
  if (auto* card = node().Above<TPElement>(); card && card->tpData) {
    auto space = card->tpData;
    return QueltVisibilitySheet::OpenSpace(space, {card, [card, space] {
                                                     if (card->tpData == space) card->ShowBadge();
                                                   }});
  }
  Log::Warning("[QueltVisibilityButton] Nothing on " + node().name + " to show the visibility of.");
}

}  // namespace Quelt::Approval
