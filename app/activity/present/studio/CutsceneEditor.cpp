/*
 * Runs the window in which one film is edited, with a single kept instance that serves one film at
 * a time from Build to Leave. Changes go through the draft: its Changed event lets the timeline,
 * the preview and the fields follow, while Replaced has the fields built anew. The id of the
 * chosen clip lives in the draft too, so that undoing brings it back. To play the film, find a
 * view or make a character, StepAside hides the window and sets aside_, and ComeBack undoes both.
 * OnFrame has the draft written in time and ends the editing once edit mode or the film is gone.
 */
#include "app/activity/present/studio/CutsceneEditor.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/characters/studio/CharactersSection.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/present/QueltPresent.h"
#include "app/activity/present/studio/ClipInspector.h"
#include "app/activity/present/studio/CutscenePreview.h"
#include "app/activity/present/studio/CutsceneTimeline.h"
#include "app/activity/present/studio/PresentPanel.h"
#include "app/activity/present/studio/PresentWindows.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/making/documents/FollowsDocuments.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/editing/EditActions.h"
#include "app/making/editing/together/DeletionWatch.h"
#include "app/making/panels/DrawingTools.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/making/saving/QueltSceneChangesPanel.h"
#include "app/making/saving/WindowSaver.h"
#include "app/space/elements/QueltRecords.h"
#include "base/Text.h"
#include "engine/input/Keyboard.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts;

namespace {
constexpr float TransportHeight = 48;
constexpr float MostTimeline = 0.46f, OnPhones = 0.6f;  // of the stage's height
constexpr float InsideClip = 0.01f;                     // seconds after its beginning: there its picture is shown
constexpr int PickerOrder = 29004;
}  // namespace

// ---- opening and closing

void CutsceneEditor::Open(QueltCutscene& film) {
  if (!instance_) instance_ = Scenes::Kept().Add("QueltCutsceneEditor").Add<CutsceneEditor>();
  CutsceneEditor& editor = *instance_;
  // Asks for window_ and not IsOpen, since a film that stands aside has a hidden window and must
  // be left as well. Leave is used because Close would open the tool panel again.
  if (editor.window_) editor.Leave();
  QueltEditRail::CloseTool(PresentPanel::Tool);
  editor.Build(film);
}

// False while the editor stands aside, so Close and LeaveFor do nothing then.
bool CutsceneEditor::IsOpen() { return instance_ && instance_->window_ && instance_->window_->IsShown(); }

void CutsceneEditor::Close() {
  if (!IsOpen()) return;
  instance_->Leave();
  if (EditMode::IsOn()) QueltEditRail::OpenTool(PresentPanel::Tool);
}

void CutsceneEditor::LeaveFor(const std::string& tool) {
  if (!IsOpen()) return;
  // Film and clip are noted first, because Leave clears both. On the way back either may be gone:
  // without the film nothing opens, and without the clip the film opens with its usual choice.
  const Ref<QueltCutscene> film = instance_->cutscene_;
  const std::string clip = instance_->selected();
  instance_->Leave();
  QueltEditRail::OpenTool(tool);
  CreatorPanel::OfferBack("present.shot.back", Action<>([film, clip] {
                            if (!film) return;
                            Open(*film);
                            if (instance_->film().Find(clip)) instance_->ShowClip(clip);
                          }));
}

// Needs a film that was built, as the draft, the preview and the window are used unchecked. The
// order counts: letting go of the field may still change the draft, the draft is then written, and
// only after that are the parts dropped.
void CutsceneEditor::Leave() {
  Editing::EditTypingFocus::Release();  // what stands in a field counts too
  draft_->Write();
  preview_->Pause();
  QueltPresent::Hush();
  // These events belong to the player and the editor outlives the film, so it has to stop
  // listening itself.
  CutscenePlayer::Ended->Stop(this);
  CutscenePlayer::Skipped->Stop(this);
  window_->Show(false);
  if (finder_) Destroy(finder_->node());
  picker_ = nullptr;
  inspector_ = nullptr;
  window_ = nullptr;
  draft_ = nullptr;
  cutscene_ = nullptr;
  noMarks_->reset();
  aside_ = false;
}

void CutsceneEditor::OnFrame() {
  if (!window_) return;
  // Close would do nothing while the window is hidden, hence Leave when aside. Otherwise Close
  // also brings back the tool panel, provided edit mode is still on.
  if (!EditMode::IsOn() || !cutscene_) return aside_ ? Leave() : Close();
  // Escape ends the search for a view, and is taken so that the same press does nothing further.
  if (finder_ && Keyboard::WentDown(Key::Escape)) {
    Keyboard::Take(Key::Escape);
    return ComeBack();
  }
  // StepAside has already written the draft, and the hidden window needs neither its mark nor its
  // size.
  if (aside_) return;
  draft_->Work();
  ShowSaved();
  if (window_->stage().height() != stageHeight_) Fit();
}

// ---- the window

void CutsceneEditor::Build(QueltCutscene& film) {
  // The draft must be there before the stage and the fields are built, since they read the film
  // from it. Resetting saved_ makes ShowSaved set the mark on the new window even if the state is
  // the same as for the last film.
  cutscene_ = film;
  saved_.reset();
  draft_ = Make<CutsceneDraft>(film);
  draft_->selected = FilmLanes::FirstShot(**draft_);
  noMarks_->emplace();
  window_ = Studio::Make("QueltCutsceneEditorUI", {.backKey = "present.panel.title", .list = false});
  window_->Closing.Listen(this, [] { Close(); });
  window_->Dropped.Listen(this, [this] { Select({}); });
  const auto turn = [this](void (CutsceneDraft::*way)()) {
    return Action<>(this, [this, way] {
      (*draft_.*way)();
      // Undoing can bring back an earlier name, which the element then has to take on too.
      KeepName();
    });
  };
  window_->Let(Studio::Undo, turn(&CutsceneDraft::Undo), [this] { return draft_->CanUndo(); });
  window_->Let(Studio::Redo, turn(&CutsceneDraft::Redo), [this] { return draft_->CanRedo(); });
  window_->Let(Studio::Remove, {this, &CutsceneEditor::RemoveClip}, [this] { return !selected().empty(); });
  window_->Let(Studio::Preview, {this, &CutsceneEditor::PlayHere});
  Node& play = *window_->bar().node().Find("Preview");  // it shows more than the picture on the stage
  play.name = "PlayHere";
  play.Get<QueltButton>()->label->node().Get<UI::LocalizedText>()->SetKey("present.cutscene.playHere");
  play.Get<UI::QueltTooltipTarget>()->SetKey("present.cutscene.playHere.tip");
  BuildStage();
  inspector_ = Make<ClipInspector>(*this);
  inspector_->Build();
  ShowName();
  preview_->Seek(FilmLanes::FirstPicture(**draft_));

  // Changes made here only let the parts follow, so the field being typed in stays.
  draft_->Changed.Listen(this, [this] {
    timeline_->Follow();
    preview_->Follow();
    inspector_->Follow();
  });
  // After an undo or a change by somebody else the chosen clip may no longer exist. The choice is
  // cleared before the fields are built, so that they show the film instead of a clip that is
  // gone.
  const Action<> anew(draft_.Get(), [this] {
    if (!draft_->selected.empty() && !(*draft_)->Find(draft_->selected)) draft_->selected.clear();
    ShowName();
    timeline_->Follow(true);
    preview_->Follow();
    inspector_->Build();
  });
  draft_->Replaced.Listen(anew);
  // Tied to the draft and not to the editor, which stays on for the next film.
  QueltPresent::PiecesChanged->Listen(Action<>(draft_.Get(), [this] {
    timeline_->Follow(true);
    preview_->Follow();
    inspector_->Follow();
  }));
  // Motions and other things of the library have their names once it was read.
  FollowsDocuments::On(window_->details(), {inspector_.Get(), &ClipInspector::Build});
  FollowsDocuments::On(timeline_->node(), {this, [this] { timeline_->Follow(true); }});
  DeletionWatch::On(window_->bar(), {.kind = QueltCutscene::Kind, .element = film.Id()});
  window_->Show(true);
  Fit();
  // A film that the saved scene does not know yet is saved soon, without waiting for a further
  // change.
  const bool isNew = !QueltSceneChanges::Ensure().SavedOf(film.element().objectApiID);
  if (isNew) WindowSaver::SaveSoon();
}

// Phones are wide and low: there, the buttons stand beside the picture, and the lanes have their height.
void CutsceneEditor::BuildStage() {
  Node& stage = window_->stage().node();
  Factory::Column(stage, 0);
  Node* picture = &stage;
  if (UI::QueltPhoneSize::IsPhone()) {
    picture = &CreatorUI::Row(stage, "Top", 0).node();
    Factory::Size(*picture, -1, -1, 1, 1);
  }
  // Comes before BuildTransport, which asks the preview to add its own buttons.
  preview_ = CutscenePreview::Make(*picture, *this);
  BuildTransport(*picture);
  timeline_ = CutsceneTimeline::Make(stage, *this);
}

void CutsceneEditor::BuildTransport(Node& parent) {
  const bool isPhone = UI::QueltPhoneSize::IsPhone();
  Box& all = isPhone ? CreatorUI::Column(parent, "Transport", 6, {0, 14, 4, 4})
                     : CreatorUI::Row(parent, "Transport", 10, TransportHeight);
  if (isPhone) Factory::Size(all, -1, -1, 0);  // the picture has the rest
  // On phones the player has a row of its own above the other buttons, as they stand in a column
  // there; elsewhere everything shares one row.
  Box& player = isPhone ? CreatorUI::Row(all, "Player", 8) : all;
  preview_->AddButtons(player);
  if (!isPhone) {
    all.node().Get<RowLayout>()->SetPadding({14, 14, 0, 6});
    CreatorUI::Spring(all);
    ::Label& hint = CreatorUI::Label(all, "present.cutscene.timelineHint", TextRole::Caption, ColorRole::TextMuted);
    hint.SetWrap(false).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Right, AlignY::Middle);
    Factory::Size(hint, 0, 24, 1);                                                         // the buttons come first
    hint.node().SetActive(UI::QueltUiScale::Current() == UI::QueltUiScale::Size::Normal);  // else there is no room left
  }
  QueltButton& character = CreatorUI::Button(all, "present.cutscene.addCharacter", ButtonVariant::Secondary,
                                             "person_add", {this, &CutsceneEditor::PickCharacter}, ControlSize::Small,
                                             "present.cutscene.addCharacter.tip");
  character.node().name = "AddCharacter";
  QueltButton& settings =
      CreatorUI::Button(all, "present.cutscene.settings", ButtonVariant::Secondary, "tune",
                        {this, [this] { Select({}); }}, ControlSize::Small, "present.cutscene.settings.tip");
  settings.node().name = "Settings";
  constexpr float AsPlay = 44;
  for (QueltButton* button : {&character, &settings}) {
    if (isPhone) Factory::FillWidth(*button);
    if (UI::QueltPhoneSize::IsTablet()) Factory::Size(*button, -1, AsPlay);
  }
}

// Run again by OnFrame whenever the stage has another height. A stage 800 high leaves the timeline
// at most 368, and one 400 high on a phone at most 240. The layout is brought up to date before
// the timeline follows, so that it works with the new sizes.
void CutsceneEditor::Fit() {
  stageHeight_ = window_->stage().height();
  timeline_->SetMostHeight(stageHeight_ * (UI::QueltPhoneSize::IsPhone() ? OnPhones : MostTimeline));
  Layout::Update();
  timeline_->Follow();
}

void CutsceneEditor::ShowName() {
  window_->SetName(cutscene_ ? cutscene_->Name() : film().name, {this, &CutsceneEditor::Rename}, LongestName);
}

// A film is part of its scene, and saved with it.
void CutsceneEditor::ShowSaved() {
  using State = WindowSaver::State;
  const State kept = WindowSaver::Now();
  // The scene's own state comes first: if it is not saved, that is shown even while the draft
  // waits. A scene that is saved still shows Saving until the draft has been written.
  const Studio::SavedMark now = kept == State::NotSaved || kept == State::Never ? Studio::NotSaved
                                : kept == State::Saving || draft_->IsWaiting()  ? Studio::Saving
                                                                                : Studio::Saved;
  // Called each frame, but the window is only touched when the mark changes.
  if (std::exchange(saved_, now) == now) return;
  window_->SetSaved(now, {this, [this] {
                            // What still waits in the draft has to be in the room before the scene
                            // is saved, or it would be left out.
                            draft_->Write();
                            QueltSceneChangesPanel::SaveShortcut();
                          }});
}

// Spaces go before the length is cut, so they use up none of it. A name that is empty or unchanged
// makes no step to undo.
void CutsceneEditor::Rename(const std::string& typed) {
  const std::string name = Text::Cut(Text::Trim(typed), LongestName);
  if (name.empty() || name == film().name || !cutscene_) return;
  draft_->Do([&](CutsceneBlock& film) { film.name = name; });
  KeepName();
}

// Its element goes by the same name.
void CutsceneEditor::KeepName() {
  // Most undone steps leave the name alone and end here, without an early write.
  if (!cutscene_ || film().name.empty() || film().name == cutscene_->Name()) return;
  // Written at once, so that the film's own name does not lag behind that of its element.
  draft_->Write();
  QueltRecords::Rename(cutscene_->element(), film().name);
  ShowName();
}

// ---- clips

void CutsceneEditor::Select(const std::string& clip) {
  // Choosing the same clip again keeps its fields, and the cursor in them.
  if (selected() == clip) return;
  // Has to come before the new choice, so that typed text still goes to the clip it was meant for.
  Editing::EditTypingFocus::Release();
  draft_->selected = clip;
  timeline_->Follow();
  inspector_->Build();
}

void CutsceneEditor::ShowClip(const std::string& clip) {
  Select(clip);
  const Clip* chosen = film().Find(clip);
  if (!chosen) return;
  // A fade at the start of the film would hide the picture.
  const float seen = FilmLanes::FirstPicture(film()), begins = chosen->at + InsideClip;
  // With the first picture at 1.5, a clip from 0 to 4 is shown at 1.5, and one that begins at 2 is
  // shown at 2.01. A clip from 0 to 1 ends before that picture and is shown at 0.01.
  ScrubTo(begins < seen && seen < chosen->End() ? seen : begins);
}

void CutsceneEditor::MoveClip(const std::string& clip, FilmLanes::Span to) {
  // Selected before the change, so that undoing the move keeps this clip chosen. If the clip is
  // gone, the film stays equal and no step is made.
  Select(clip);
  draft_->Do([&](CutsceneBlock& film) {
    if (Clip* moved = film.Find(clip)) std::tie(moved->at, moved->len) = std::tie(to.at, to.len);
  });
}

void CutsceneEditor::AddClip(const std::string& lane) {
  Editing::EditTypingFocus::Release();
  // The choice is set inside the change: Do has noted the old one by then, and the parts that
  // follow afterwards already find the new one.
  draft_->Do([&](CutsceneBlock& film) { draft_->selected = FilmLanes::Add(film, lane, preview_->time()); });
}

void CutsceneEditor::RemoveClip() {
  const std::string gone = selected();
  if (gone.empty()) return;
  draft_->Do([&](CutsceneBlock& film) {
    FilmLanes::Remove(film, gone);
    // Cleared before Changed is sent, so that no part looks for the removed clip.
    draft_->selected.clear();
  });
}

void CutsceneEditor::ScrubTo(float seconds) { preview_->Seek(seconds); }

void CutsceneEditor::PickCharacter() {
  const std::vector<std::string> cast = FilmLanes::Cast(film());
  const std::vector<QueltCharacter*> present = QueltCharacter::Present();
  std::vector<std::pair<std::string, std::string>> free;  // names and ids
  for (const QueltCharacter* character : present) {
    // The cast is a list of ids, so a character without one cannot join it, and one already in it
    // is not offered twice.
    if (!character->Id().empty() && !std::ranges::count(cast, character->Id()))
      free.emplace_back(character->Name(), character->Id());
  }
  std::ranges::stable_sort(free, [](const auto& a, const auto& b) { return Text::Order(a.first, b.first) < 0; });
  picker_ = CreatorUI::MakeModal("QueltCastPicker", "present.cutscene.addCharacter", 420, 0, true, PickerOrder);
  picker_->Closing.Listen(Action<>(this, [this] { picker_ = nullptr; }));
  // Tells apart a room without characters from one where all that can be picked are in the cast.
  if (free.empty())
    CreatorUI::Hint(*picker_->body, present.empty() ? "present.cutscene.noCharacters" : "present.cutscene.allCast");
  for (const auto& [name, id] : free) {
    QueltButton& button = CreatorUI::Button(*picker_->body, "", ButtonVariant::Secondary, "person",
                                            {this, [this, id] {
                                               picker_ = nullptr;
                                               draft_->Do([&](CutsceneBlock& film) { film.cast.push_back(id); });
                                             }});
    button.node().name = "Character_" + id;
    // Names are typed by people, so tags in them are shown as plain text.
    button.label->SetTags(false).SetText(name);
    Factory::FillWidth(button);
  }
  // With nobody left to pick, making a new character becomes the main button.
  const ButtonVariant variant = free.empty() ? ButtonVariant::Primary : ButtonVariant::Ghost;
  Factory::FillWidth(CreatorUI::Button(*picker_->body, "characters.new", variant, "person_add",
                                       {this, [this] { MakeCharacter().Forget(); }}));
  picker_->Show(true);
}

Task<> CutsceneEditor::MakeCharacter() {
  picker_ = nullptr;
  StepAside();
  // Noted for the check after the wait, during which another film may have been opened.
  const Ref<QueltCutscene> opened = cutscene_;
  const Ref<RuntimeMadeObject> made = co_await CharactersSection::StartNew();
  // Goes on only if the editor still stands aside for the same film. Somebody who has come back or
  // left in the meantime is not interrupted.
  if (Ended() || !aside_ || cutscene_ != opened) co_return;
  QueltLibrary::Close();
  ComeBack();
  const auto* character = made ? made->node().Get<QueltCharacter>() : nullptr;
  // ComeBack may have ended the editing, so the draft is checked again. Without a new character
  // the editor simply returns.
  if (character && draft_) draft_->Do([&](CutsceneBlock& film) { film.cast.push_back(character->Id()); });
}

// ---- the film as a whole

void CutsceneEditor::StepAside() {
  Editing::EditTypingFocus::Release();
  // The player is given only the film's id, so what waits has to be in the room before it plays.
  draft_->Write();
  preview_->Pause();
  preview_->node().SetActive(false);  // its camera rests too
  aside_ = true;
  window_->Show(false);
}

void CutsceneEditor::PlayHere() {
  if (!cutscene_) return;
  StepAside();
  CutscenePlayer::Ended->Listen(
      Action<const std::string&, bool>(this, [this](const std::string& film, bool) { Over(film); }));
  CutscenePlayer::Skipped->Listen(Action<const std::string&>(this, [this](const std::string& film) { Over(film); }));
  // Online, the film is played to this person alone and not to the others in the room.
  CutscenePlayer::People alone;
  if (QueltCreatorNet::Online()) alone.emplace({QueltCreatorNet::Me()});
  // If nothing starts, no end will be reported either, so the window has to return right here.
  if (CutscenePlayer::Play(cutscene_->Id(), alone) <= 0) ComeBack();
}

// One that was skipped before goes on unseen, and ends later.
void CutsceneEditor::Over(const std::string& film) {
  // While a view is being looked for, the late end of a film must not close that search. The end
  // of another film counts only if the edited one is gone, and ComeBack then leaves.
  if (!finder_ && (!cutscene_ || cutscene_->Id() == film)) ComeBack();
}

void CutsceneEditor::FindView(std::vector<View> views) {
  if (aside_) return;
  StepAside();
  finder_ = CreatorUI::Canvas("QueltFilmView", DrawingTools::Order, false);
  Box& bar = DrawingTools::Bar(*finder_);
  // Shared by the buttons, which outlive this call. With two views the first press leaves 1 and
  // the second 0, which brings the window back; a pressed button is disabled, so no view is
  // counted twice.
  const auto left = std::make_shared<size_t>(views.size());
  for (const View& view : views) {
    QueltButton& button = CreatorUI::Button(
        bar, view.key, views.size() == 1 ? ButtonVariant::Primary : ButtonVariant::Secondary, "photo_camera_lg", {});
    button.clicked.Listen(this, [this, left, &button, take = view.take] {
      take(FilmLanes::View());
      button.SetInteractable(false);
      if (--*left == 0) ComeBack();
    });
  }
  Factory::Divider(bar);
  WayBack::Add(bar, "present.shot.back", {this, &CutsceneEditor::ComeBack});
}

void CutsceneEditor::ComeBack() {
  // Several ways lead here, such as Escape, the back button and the end of the film; whichever
  // comes first clears aside_, and the others do nothing.
  if (!std::exchange(aside_, false)) return;
  if (finder_) Destroy(finder_->node());
  if (!EditMode::IsOn() || !cutscene_) return Leave();
  preview_->node().SetActive(true);
  window_->Show(true);
}

void CutsceneEditor::Delete() {
  PresentWindows::AskDelete("present.cutscene.delete.ask",
                            {this, [this] {
                               // Noted before Close, which clears cutscene_. The question may also
                               // be answered after the editor was left, hence the check of
                               // window_.
                               const Ref<QueltCutscene> gone = cutscene_;
                               if (!window_) return;
                               // Otherwise Close would first write the waiting changes into a film
                               // that is about to go.
                               draft_->Drop();
                               Close();
                               if (gone) Quelt::Editing::EditActions::Delete({Ref<RuntimeMadeObject>(gone->element())});
                             }});
}

}  // namespace Quelt::Creator
