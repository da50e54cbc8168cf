/*
 * Turns typed or pasted text into a short list of distinct tags and draws them as chips in a row
 * after the field. Text comes in through the field's events: Typed splits it at separators, while
 * Submitted and Left commit the whole word. Both ways lead through Clean and Add, which keep tags_
 * free of empty words and of duplicates in another case. Changes are written back quietly, and
 * Draw rebuilds the chips and raises Changed.
 */
#include "app/interface/widgets/QueltTagField.h"

#include <algorithm>

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltButton.h"
#include "base/PerRun.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::UI {

namespace {
PerRun<std::vector<Ref<QueltTagField>>> tagFields;
constexpr std::string_view Separators = ",;\n\r";
}  // namespace

QueltTagField* QueltTagField::On(TextField* input, int max) {
  if (!input) return nullptr;
  QueltTagField& tags = input->node().Need<QueltTagField>();
  tags.input = Ref<TextField>(input);
  tags.max = std::max(max, 1);
  tags.Wire();
  return &tags;
}

void QueltTagField::Wire() {
  // Without an input wired_ stays false, so OnEnable may come before On has set one; with an input
  // the listeners are added once.
  if (!input || std::exchange(wired_, true)) return;
  // Room for a full set pasted at once: 30 * 3 + 8 = 98.
  input->limit = std::max(input->limit, longest * max + 8);
  input->SetLines(TextField::Lines::One);
  if (input->label()) input->label()->SetTags(false);
  input->submitted.Listen(this, &QueltTagField::Submitted);
  input->ended.Listen(this, &QueltTagField::Left);
  input->changed.Listen(this, &QueltTagField::Typed);
  field_ = Ref<QueltField>(node().Above<QueltField>());
  if (field_) field_->clearErrorOnEdit = false;  // the comma that brings it is an edit, too
}

void QueltTagField::OnEnable() {
  // Drops dead entries and this one, so that a field enabled again is listed once.
  std::erase_if(*tagFields, [this](const auto& field) { return !field || field == this; });
  tagFields->push_back(this);
  Wire();
}
void QueltTagField::OnDisable() {
  std::erase_if(*tagFields, [this](const auto& field) { return field == this; });
}
void QueltTagField::OnLateFrame() {
  if (input && input->typing()) focusedOn_ = Clock::Frame();
}

bool QueltTagField::ClaimsEnter() {
  return std::any_of(tagFields->begin(), tagFields->end(), [](const Ref<QueltTagField>& field) {
    // The frame before counts as well, since Enter may already have ended the typing. Typing last
    // noted in frame 100 still claims Enter in 101, but not in 102.
    return field && field->input && field->ActiveAndEnabled() &&
           (field->input->typing() || field->focusedOn_ >= Clock::Frame() - 1);
  });
}

std::string QueltTagField::Clean(std::string_view word) const {
  std::string clean = Text::Trim(word);
  // A word of nothing but # finds no other character, and min turns that into an empty string:
  // "##owl" gives "owl", "##" gives "".
  clean = Text::Trim(clean.substr(std::min(clean.find_first_not_of('#'), clean.size())));
  while (clean.find("  ") != std::string::npos) clean = Text::Replace(clean, "  ", " ");
  for (char& letter : clean) {
    if (letter == ',' || letter == ';') letter = ' ';
  }
  // The cut may fall just after a space, hence the last trim.
  return Text::Trim(Text::Cut(Text::Trim(clean), static_cast<size_t>(longest)));
}

bool QueltTagField::Has(std::string_view word) const {
  return std::any_of(tags_.begin(), tags_.end(),
                     [&](const std::string& tag) { return Text::EqualIgnoringCase(tag, word); });
}

std::string QueltTagField::ProblemOf(const std::string& word) const {
  if (static_cast<int>(Text::Length(word)) < shortest) return QueltLoc::Get("form.tagShort", {shortest});
  return static_cast<int>(tags_.size()) < max ? "" : QueltLoc::Get("form.tooManyTags", {max});
}

std::vector<std::string> QueltTagField::Tags() const {
  std::vector<std::string> all = tags_;
  std::string pending = input ? Clean(input->text()) : "";
  // The pending word passes the same tests as in Add, but tags_ and the field stay untouched.
  if (!pending.empty() && !Has(pending) && ProblemOf(pending).empty()) all.push_back(pending);
  return all;
}

std::string QueltTagField::PendingProblem() const {
  std::string pending = input ? Clean(input->text()) : "";
  return pending.empty() || Has(pending) ? "" : ProblemOf(pending);
}

bool QueltTagField::Add(std::string_view word) {
  std::string clean = Clean(word);
  if (clean.empty()) return false;
  // A duplicate counts as taken, so callers clear it from the field without an error. False stands
  // for both an empty and a refused word; Typed and Commit tell them apart with Clean.
  if (Has(clean)) return true;
  if (std::string problem = ProblemOf(clean); !problem.empty()) {
    if (field_)
      field_->ShowError(problem);
    else
      QueltToasts::Show(problem, ToastKind::Warning);
    return false;
  }
  tags_.push_back(clean);
  if (field_) field_->ClearError();
  return true;
}

void QueltTagField::Typed(const std::string& text) {
  if (field_) field_->ClearError();
  if (text.find_first_of(Separators) == std::string::npos) return;
  std::vector<std::string> pieces;
  for (size_t from = 0;;) {
    size_t end = text.find_first_of(Separators, from);
    // At the last piece end is npos, and substr stops at the end of the text.
    pieces.push_back(text.substr(from, end - from));
    if (end == std::string::npos) break;
    from = end + 1;
  }
  bool refused = false;
  std::string kept;
  // The last piece is still being typed and is not added: "red,blue,gr" adds two tags and leaves
  // "gr" in the field.
  for (size_t i = 0; i + 1 < pieces.size(); ++i) {
    if (Add(pieces[i]) || Clean(pieces[i]).empty()) continue;
    if (!refused) kept = Clean(pieces[i]);
    refused = true;
  }
  // The first refused word comes back for correction, but only if nothing was typed after the last
  // separator. With shortest at 2, "a," leaves "a".
  std::string rest = pieces.back().empty() && refused ? kept : pieces.back();
  input->SetQuietly(rest.substr(std::min(rest.find_first_not_of(" \t"), rest.size())));
  input->SetCaret(SIZE_MAX);
  Draw();
}

void QueltTagField::Commit(const std::string& text) {
  std::string word = Clean(text);
  bool taken = !word.empty() && Add(word);
  // A refused word stays in the field, while text that cleans to nothing, such as "##", is
  // removed.
  if (taken || (word.empty() && !text.empty())) input->SetQuietly("");
  if (taken) Draw();
}

void QueltTagField::Submitted(const std::string& text) {
  // Lets ClaimsEnter answer yes in this frame and the next, even if the field has stopped typing.
  focusedOn_ = Clock::Frame();
  Commit(text);
  if (ActiveAndEnabled() && !DeviceManager::IsHeadset() && static_cast<int>(tags_.size()) < max) Run(Refocus());
}

Routine QueltTagField::Refocus() {
  co_await NextFrame();
  if (input) input->StartTyping();
}

void QueltTagField::Set(const std::vector<std::string>& words) {
  tags_.clear();
  for (const std::string& word : words) {
    std::string clean = Clean(word);
    // Skipped before the count is checked, so blanks and duplicates use up no place: with max 3,
    // "Red", "red", "blue", "green" gives three tags.
    if (clean.empty() || Has(clean)) continue;
    if (static_cast<int>(tags_.size()) >= max) break;
    tags_.push_back(clean);
  }
  if (input) input->SetQuietly("");
  Draw();
}

void QueltTagField::Remove(std::string_view word) {
  if (std::erase_if(tags_, [&](const std::string& tag) { return Text::EqualIgnoringCase(tag, word); }) == 0) return;
  if (field_) field_->ClearError();
  Draw();
}

void QueltTagField::Draw() {
  if (!input) return;
  if (!chips_) {
    Node& parent = node().parent() ? *node().parent() : node();
    Box& row = QueltUIFactory::Rect(parent, "Tags");
    if (node().parent()) row.node().SetIndex(node().index() + 1);
    QueltUIFactory::Row(row.node(), 6);
    QueltUIFactory::Size(row.node(), -1, 34, 1);
    chips_ = row.node();
  }
  // Walks a copy, because destroying chips may change the list of children. Each is hidden first,
  // so it is out of sight however soon it goes.
  for (Node* old : std::vector<Node*>(chips_->children().begin(), chips_->children().end())) {
    old->SetActive(false);
    Destroy(*old);
  }
  chips_->SetActive(!tags_.empty());
  QueltTheme* theme = QueltThemes::Current();
  for (const std::string& tag : tags_) {
    QueltButton& chip = QueltUIFactory::Button(*chips_, "Tag", "", ButtonVariant::Secondary, ControlSize::Small);
    // 18 characters stay whole; a longer tag shows its first 17 and an ellipsis.
    std::string shown = Text::Length(tag) > 18 ? Text::Trim(Text::Cut(tag, 17)) + "…" : tag;
    chip.label->SetTags(false).SetOverflow(Overflow::Ellipsis).SetText(shown);
    QueltUIFactory::FillWidth(chip, 0);  // they share a row that has no room for all
    QueltIconSprites::Make(chip.node(), "Remove", "close", 16,
                           theme ? theme->palette.textSecondary : Color{0.5f, 0.5f, 0.5f, 1});
    QueltTooltipTarget::Explain(&chip, "items.tags.remove.tip");
    // Holds its own copy of the tag, since Remove compares with it while the strings in tags_
    // move.
    chip.clicked.Listen(this, [this, tag] { Remove(tag); });
  }
  Changed();
}

}  // namespace Quelt::UI
