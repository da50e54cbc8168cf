/*
 * Runs the window in which an administrator writes a target and, one at a time, its steps. Build
 * makes both forms and Show switches between them; a finished step goes as JSON into savedSteps_,
 * and saving the target hands all of it to TargetsCreator and closes the window. Before input
 * would be lost, the form is asked, which compares and saves through the callbacks set in Build.
 * An error locks the forms for a while, and OnFrame releases them.
 */
#include "app/older/training/TargetsUIManager.h"

#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/Halves.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/TallRow.h"
#include "app/network/UnsavedForm.h"
#include "app/older/training/ScrollField.h"
#include "app/older/training/TargetsCreator.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"

using namespace Quelt::Creator;
using Factory = Quelt::UI::QueltUIFactory;
using Quelt::UI::QueltNumbers;

static constexpr float Highest = 610;  // of the window

// ---- the window

void TargetsUIManager::Open() {
  Build();
  reloadTargets();
  window_->Show(true);
}

// An empty window_ is what SaveAll, BeginOnceAsked and OnFrame take as closed.
void TargetsUIManager::closeMenu() { window_ = nullptr; }

void TargetsUIManager::Build() {
  constexpr float Width = 640;
  // These belong to the component and outlast the window, so what an earlier one left has to go.
  savedSteps_.clear();
  errorAt_ = -1;
  window_ = CreatorUI::MakeModal("QueltTargets", "targets.title", Width, Highest, false);
  window_->Closing.Listen(this, &TargetsUIManager::AskToClose);
  Node& body = *window_->body;
  form_ = body.Add<UnsavedForm>([this](UnsavedForm& form) {
    form.isChanged = [this] { return IsChanged(); };
    form.save = [this] { return SaveAll(); };
  });
  hint_ = CreatorUI::Hint(body, "targets.hint").node();
  Box& row = CreatorUI::Row(body, "Targets", 10, 40);
  targets_ = row.node();
  myScrollField_ = ScrollField::Build(row);
  Factory::FillWidth(myScrollField_->node());
  myScrollField_->onSelectTarget = {this, &TargetsUIManager::onSelectTarget};
  CreatorUI::Button(row, "targets.new", ButtonVariant::Secondary, "add", {this, &TargetsUIManager::onClickAddTarget});
  Box& forms = CreatorUI::Column(body, "Forms", 0);
  // LetUse locks these two together, the forms and the footer. The row with the list and the "new"
  // button is in neither, so an error doesn't lock it. Both have to exist before hideErrorMessage
  // is called below.
  controls_ = {forms.node().Add<Group>(), window_->footer->node().Need<Group>()};
  BuildTarget(forms);
  BuildStep(forms);
  errorMessage_ = CreatorUI::Words(body, "", TextRole::BodySmall, ColorRole::Danger);
  errorMessage_->node().name = "Error";
  errorMessage_->SetAlign(AlignX::Right, AlignY::Middle);
  hideErrorMessage();
  // Neither form shows until one picks a target or begins a new one.
  Show(Form::None);
  // Written reads the fields of both forms, so this comes after they are built.
  before_ = Written();
  window_->HangInMiddle();
}

void TargetsUIManager::BuildTarget(Node& body) {
  Box& form = CreatorUI::Column(body, "Target", 10);
  targetUI_ = form.node();
  const auto [about, steps] = Halves::In(form);
  targetTitle_ = CreatorUI::Field(CreatorUI::LabelledRow(about, "targets.name"), "targets.name.placeholder", "", {});
  targetTime_ = CreatorUI::Field(CreatorUI::LabelledRow(about, "targets.time"), "", "", {}, 140, true);
  CreatorUI::Overline(steps, "targets.steps");
  steps_ = CreatorUI::Column(steps, "Steps", 6).node();
  CreatorUI::Button(steps, "targets.addStep", ButtonVariant::Secondary, "add",
                    {this, &TargetsUIManager::onClickAddStep});
  // Sets the columns anew, and BuildStep appends its own. In the other order those of the step
  // would be lost, and PlaceError couldn't find their rows.
  columns_ = {about, steps};
  targetButtons_ = CreatorUI::Row(*window_->footer, "OfTarget", 10, -1, Align::MiddleRight).node();
  CreatorUI::Button(*targetButtons_, "targets.save", ButtonVariant::Primary, "save",
                    {this, &TargetsUIManager::onClickSaveTarget});
}

void TargetsUIManager::BuildStep(Node& body) {
  Box& form = CreatorUI::Column(body, "Step", 10);
  stepsUI_ = form.node();
  CreatorUI::Overline(form, "targets.step");
  const auto [name, about] = Halves::In(form);
  stepTitle_ =
      CreatorUI::Field(CreatorUI::LabelledRow(name, "targets.step.name"), "targets.step.name.placeholder", "", {});
  stepEstimatedTime_ = CreatorUI::Field(CreatorUI::LabelledRow(name, "targets.time"), "", "", {}, 140, true);
  stepDescription_ = CreatorUI::Area(TallRow(about, "targets.step.description"), "targets.step.about", "", {});
  stepPicture_ = CreatorUI::Field(CreatorUI::LabelledRow(about, "targets.step.picture"),
                                  "targets.step.picture.placeholder", "", {});
  columns_.insert(columns_.end(), {name, about});
  stepButtons_ = CreatorUI::Row(*window_->footer, "OfStep", 10, -1, Align::MiddleRight).node();
  CreatorUI::Button(*stepButtons_, "targets.step.discard", ButtonVariant::Ghost, "",
                    {this, &TargetsUIManager::onClickDiscardStep});
  CreatorUI::Button(*stepButtons_, "targets.step.save", ButtonVariant::Primary, "check",
                    {this, &TargetsUIManager::onClickSaveStep});
}

// A step is written by itself: what is about the whole target waits.
void TargetsUIManager::Show(Form form) {
  for (const Ref<Node>& part : {targetUI_, targetButtons_}) part->SetActive(form == Form::Target);
  for (const Ref<Node>& part : {stepsUI_, stepButtons_}) part->SetActive(form == Form::Step);
  for (const Ref<Node>& part : {hint_, targets_}) part->SetActive(form != Form::Step);
  hideErrorMessage();  // it was about the other one
  window_->Hug(0, Highest);
}

void TargetsUIManager::reloadTargets() { myScrollField_->loadAllTargets(); }

// ---- what is written

void TargetsUIManager::ClearStep() {
  for (const Ref<TextField>& field : {stepTitle_, stepDescription_, stepPicture_, stepEstimatedTime_})
    field->SetQuietly("");
}

// Also empties the step form, since Written counts its fields too.
void TargetsUIManager::ClearTarget() {
  savedSteps_.clear();
  targetTitle_->SetQuietly("");
  targetTime_->SetQuietly("");
  ClearStep();
  ShowSteps();
}

void TargetsUIManager::ShowSteps() {
  CreatorUI::Clear(*steps_);
  int number = 0;
  // The number counts steps that could be read. Titles are typed by people, so tags are off and
  // they stand as written.
  for (const TargetsStep& step : TargetsCreator::getStepsFromJson(savedSteps_))
    CreatorUI::Words(*steps_, std::to_string(++number) + ".  " + step.title).SetTags(false);
  // The sign below is for an empty list only.
  if (number > 0) return;
  Box& nothing = CreatorUI::Row(*steps_, "Nothing", 14, 56);
  LitStage::Sign(nothing, "checklist", 48);
  Factory::FillWidth(CreatorUI::Hint(nothing, "targets.steps.none"));
}

// A JSON list keeps the borders between the texts: "ab", "c" and "a", "bc" would be the same if
// they were simply joined. A step that is only half written counts as well.
std::string TargetsUIManager::Written() const {
  std::vector<std::string> all = savedSteps_;
  for (const Ref<TextField>& field :
       {targetTitle_, targetTime_, stepTitle_, stepDescription_, stepPicture_, stepEstimatedTime_})
    all.push_back(field->text());
  return WriteJson(all);
}

// With the step at which one is.
Task<bool> TargetsUIManager::SaveAll() {
  // A step that is accepted leads back to the target form, so the next line goes on to save the
  // target. One that is refused, say for its empty title, stays open and the target isn't saved.
  if (stepsUI_->active()) onClickSaveStep();
  if (!stepsUI_->active()) onClickSaveTarget();
  // Only a target that was written closes the window, so a closed window means success.
  co_return !window_;
}

Task<> TargetsUIManager::CloseOnceAsked() {
  if (co_await form_->MayClose()) closeMenu();
}

// What is written here becomes another target, also if it begins like one that is kept: the steps of that one stay
// with it.
Task<> TargetsUIManager::BeginOnceAsked(std::optional<Target> like) {
  // The window may be gone once the answer is there. If it was closed by saving, a fresh one
  // opens, unless this component has ended meanwhile.
  const bool may = co_await form_->MayClose();
  if (may && !window_ && !Ended()) Open();  // saving closes it
  if (!window_) co_return;
  // The list may already show the title that was picked. If one stays with the old text, or begins
  // without a model, that title would be wrong for what is in the form.
  if (!may || !like) myScrollField_->setSelectedText(QueltLoc::Get("targets.unsaved"));
  if (!may) co_return;
  // The window is often the same one as before, with its old text and steps.
  ClearTarget();
  if (like) {
    targetTitle_->SetQuietly(like->title);
    targetTime_->SetQuietly(QueltNumbers::Say(like->time, "0.#####"));
  }
  // Taken after title and time are filled in, so that picking a target and leaving again isn't a
  // change.
  before_ = Written();
  Show(Form::Target);
}

void TargetsUIManager::onClickAddStep() {
  ClearStep();
  Show(Form::Step);
}

void TargetsUIManager::onClickDiscardStep() {
  ClearStep();
  Show(Form::Target);
}

void TargetsUIManager::onClickSaveStep() {
  // The first thing missing is reported and the rest waits for the next try. The picture may stay
  // empty.
  if (stepTitle_->text().empty()) return showErrorMessage("targets.error.stepTitle", stepTitle_.Get());
  if (stepDescription_->text().empty())
    return showErrorMessage("targets.error.stepDescription", stepDescription_.Get());
  const std::optional<float> minutes = Minutes(*stepEstimatedTime_, "targets.error.stepTime");
  // Minutes has already shown the error. This tests whether there is a value, so a time of 0
  // passes.
  if (!minutes) return;
  savedSteps_.push_back(
      TargetsCreator::makeStep(stepTitle_->text(), stepDescription_->text(), *minutes, stepPicture_->text()));
  // Otherwise Written would hold the step twice, in savedSteps_ and in the fields.
  ClearStep();
  ShowSteps();
  Show(Form::Target);
}

void TargetsUIManager::onClickSaveTarget() {
  const TargetsCreator* store = TargetsCreator::Instance.Get();
  if (!store) return;
  const std::string& title = targetTitle_->text();
  if (title.empty()) return showErrorMessage("targets.error.title", targetTitle_.Get());
  const std::optional<float> minutes = Minutes(*targetTime_, "targets.error.time");
  if (!minutes) return;
  if (savedSteps_.empty()) return showErrorMessage("targets.error.noSteps");
  // Asked after the checks of the form, as it reads the whole file.
  if (store->DoesTargetExist(title)) return showErrorMessage("targets.error.exists", targetTitle_.Get());
  if (!store->SaveTarget(TargetsCreator::makeTarget(title, *minutes, savedSteps_)))
    return showErrorMessage("targets.error.notSaved");
  // Reached only once the file is written. Each refusal above returns early and leaves the input
  // as it is.
  closeMenu();
}

// Empty text gives the caller's message, "abc" the one about numbers, and "15" returns 15. Without
// a result the message is already on show, so callers just return.
std::optional<float> TargetsUIManager::Minutes(const TextField& field, std::string_view missingKey) {
  float minutes = 0;
  if (field.text().empty())
    showErrorMessage(missingKey, &field);
  else if (!QueltNumbers::TryParse(field.text(), minutes))
    showErrorMessage("targets.error.number", &field);
  else
    return minutes;
  return {};
}

// ---- what is wrong with it

// Below the field that it is about, or else below the button that saves.
void TargetsUIManager::PlaceError(const TextField* about) {
  Node& error = errorMessage_->node();
  Node* row = about ? &about->node() : nullptr;
  // A field lies somewhere inside its row. The loop climbs until the parent is one of the columns,
  // and that node is the row. If it meets none, row ends as null and the message goes to the body.
  const auto isInColumn = [this](const Node* part) {
    return std::ranges::any_of(columns_, [part](const Ref<Node>& column) { return column.Get() == part->parent(); });
  };
  while (row && !isInColumn(row)) row = row->parent();
  error.SetParent(row ? row->parent() : &window_->body->node(), Keep::Local);
  // Directly after the row: with the row at 1, the message gets 2 and what followed moves down.
  if (row) error.SetIndex(row->index() + 1);
  // Where one types, it begins with the field, after the name of that.
  constexpr float AfterName = 182;
  errorMessage_->SetAlign(row ? AlignX::Left : AlignX::Right, AlignY::Middle);
  // The indent is only for rows with a RowLayout, where the name stands beside the field.
  // Otherwise it has to go back to 0, as the same message node is used again.
  errorMessage_->SetMargins({.left = row && row->Get<RowLayout>() ? AfterName : 0});
}

void TargetsUIManager::showErrorMessage(std::string_view key, const TextField* about) {
  if (about) Quelt::UI::QueltField::Refuse(*about);
  PlaceError(about);
  errorMessage_->SetText(QueltLoc::Get(key));
  errorMessage_->node().SetActive(true);
  // After the message is active, since it takes room from then on.
  window_->Hug(0, Highest);
  // Keeps one from pressing save again before the message is noticed. OnFrame measures from
  // errorAt_ when to lift this.
  LetUse(false);
  errorAt_ = Clock::RealTime();
}

void TargetsUIManager::hideErrorMessage() {
  errorMessage_->SetText("");
  errorMessage_->node().SetActive(false);  // it would take room
  LetUse(true);
  // A negative time means no error, and OnFrame then has nothing to do.
  errorAt_ = -1;
}

void TargetsUIManager::LetUse(bool can) {
  for (const Ref<Group>& part : controls_) part->SetInteractable(can);
}

// An error passes in two steps: after ErrorHolds the forms can be used again while the message
// still stands, and after ErrorStays it goes.
void TargetsUIManager::OnFrame() {
  if (errorAt_ < 0 || !window_) return;
  const double shown = Clock::RealTime() - errorAt_;
  // The first group speaks for both, as LetUse switches them together. Asking it avoids unlocking
  // again in each frame.
  if (shown >= ErrorHolds && !controls_[0]->interactable()) LetUse(true);
  if (shown >= ErrorStays) hideErrorMessage();
}
