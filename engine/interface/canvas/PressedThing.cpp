/*
 * Takes down what a clickable node looks like, so that a node found later can be held against it.
 * Of climbs to the row that sets the thing apart from its look-alikes, then keeps name, size,
 * place and the row's words. IsNow goes by the place and the exact words, to find what was made
 * anew; IsAnother goes by words without digits and ignores the place. WasUnder needs only the kept
 * area and its canvas, so it still answers when the thing itself is gone.
 */
#include "engine/interface/canvas/PressedThing.h"

#include <algorithm>

#include "base/Text.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/canvas/Visual.h"
#include "engine/interface/canvas/WordsOf.h"

namespace {

using Words = std::vector<std::optional<std::string>>;

const Node& RowAt(const Node& thing, int steps) {
  const Node* row = &thing;
  for (int i = 0; i < steps && row->parent(); ++i) row = row->parent();
  return *row;
}

// Name and exact size make a look-alike. A thing without a box has none, and an inactive branch is
// skipped whole.
bool HoldsAlike(const Node& node, const Node& thing) {
  if (!node.active()) return false;
  const Box *box = node.name == thing.name ? node.Get<Box>() : nullptr, *its = thing.Get<Box>();
  return (box && its && box->size() == its->size()) ||
         std::ranges::any_of(node.children(), [&](const Node* child) { return HoldsAlike(*child, thing); });
}

// Climbs until a node beside the current one holds a look-alike. For a "Delete" directly in a row
// of a list, nothing beside the button matches, but another row does, so the answer is 1.
int StepsToRow(const Node& thing) {
  const Canvas* canvas = Canvas::Of(thing);
  int steps = 0;
  for (const Node* at = &thing; canvas && at != &canvas->Root().node(); at = at->parent(), ++steps) {
    const auto isLike = [&](const Node* beside) { return beside != at && HoldsAlike(*beside, thing); };
    if (std::ranges::any_of(at->parent()->children(), isLike)) return steps;
  }
  return 0;
}

Words Read(const Node& row) {
  const Node* writes = EventSystem::Selected();
  Words says;
  for (const Visual* one : row.AllBelow<Visual>(false)) {
    std::string read = wordsOf ? wordsOf(one->node()) : std::string();
    if (read.empty()) continue;
    // Words below the selected node become empty entries instead of being dropped, so that the
    // others keep their positions for IsNow.
    const bool changes = writes && one->node().IsBelow(*writes);
    says.push_back(changes ? std::nullopt : std::optional(std::move(read)));
  }
  return says;
}

std::vector<std::string> WithoutNumbers(const Words& says) {
  std::vector<std::string> words;
  for (const std::optional<std::string>& one : says) {
    if (!one) continue;
    std::string word = *one;
    // "3 left" and "2 left" both become " left"; a plain number goes blank and is dropped.
    std::erase_if(word, [](char letter) { return letter >= '0' && letter <= '9'; });
    if (!Text::IsBlank(word)) words.push_back(std::move(word));
  }
  return words;
}

// A sign is read where there are no words: what shows and hides something has the same one. What one writes into says
// something else each time.
std::vector<std::string> OnItself(const Node& thing) {
  const auto isWrittenInto = [](const Own<Component>& one) { return As<KeysHandler>(*one) != nullptr; };
  if (std::ranges::any_of(thing.components(), isWrittenInto)) return {};
  std::vector<std::string> words = WithoutNumbers(Read(thing));
  // These bytes begin U+E000 to U+FFFF in UTF-8, which takes in the private use area where icon
  // fonts keep their signs. No word is empty here, since blank ones were dropped.
  const auto isSign = [](const std::string& word) { return word[0] == '\xEE' || word[0] == '\xEF'; };
  if (!std::ranges::all_of(words, isSign)) std::erase_if(words, isSign);
  return words;
}

bool Share(const std::vector<std::string>& some, const std::vector<std::string>& others) {
  return std::ranges::any_of(some, [&](const std::string& one) { return std::ranges::count(others, one); });
}

}  // namespace

PressedThing PressedThing::Of(Node& thing) {
  PressedThing made;
  made.node_ = thing;
  made.name_ = thing.name;
  const Box* box = thing.Get<Box>();
  if (!box) return made;
  made.size_ = box->size();
  const Canvas* canvas = Canvas::Of(thing);
  const Vector3 place = canvas ? canvas->node().world().Inverse().Point(thing.position()) : thing.position();
  made.place_ = {place.x, place.y};
  made.above_ = StepsToRow(thing);
  const Node& row = RowAt(thing, made.above_);
  made.says_ = Read(row);
  made.marks_ = WithoutNumbers(made.says_);
  // Rows that read "Apples, Delete" and "Pears, Delete" leave "Apples" as the mark of the first.
  for (const Node* beside : row.parent() ? row.parent()->children() : std::span<Node* const>()) {
    if (beside == &row || !HoldsAlike(*beside, thing)) continue;
    for (const std::string& word : WithoutNumbers(Read(*beside))) std::erase(made.marks_, word);
  }
  if (!canvas) return made;
  const Node& root = canvas->Root().node();
  const Matrix4 toRoot = root.world().Inverse();
  const std::array<Vector3, 4> corners = box->Corners();
  const Vector3 low = toRoot.Point(corners[0]), high = toRoot.Point(corners[2]);
  made.canvas_ = Ref<Canvas>(canvas->Root());
  made.area_ = {low.x, low.y, high.x - low.x, high.y - low.y};
  return made;
}

bool PressedThing::IsNow(Node& other) const {
  PressedThing now = Of(other);
  const Vector2 away = now.place_ - place_;  // its neighbours are at least its own size away
  // A thing 100 wide may have moved by less than 50. One without a box has no size and never
  // matches.
  if (!LooksLike(now) || std::abs(away.x) * 2 >= size_.x || std::abs(away.y) * 2 >= size_.y) return false;
  // When the other rows are gone, the count is 0 now and perhaps 1 before: reading from the higher
  // node makes both lists cover the same row.
  if (now.above_ != above_) now.says_ = Read(RowAt(other, std::max(now.above_, above_)));  // there were more, or fewer
  return std::ranges::equal(now.says_, says_, [](const auto& a, const auto& b) { return !a || !b || *a == *b; });
}

bool PressedThing::IsAnother(const Node& other) const {
  const bool isSame = node_ == &other;
  const Box* box = other.Get<Box>();
  if (!isSame && (other.name != name_ || !box || box->size() != size_)) return true;
  const std::vector<std::string> own = OnItself(other);
  if (!own.empty() && !Share(own, WithoutNumbers(says_))) return true;  // "Add" says "Remove" now
  if (isSame && above_ == 0) return false;
  const std::vector<std::string> says = WithoutNumbers(Read(RowAt(other, above_)));
  // One shared mark is enough, so a row may change its other words and still be the same.
  if (!marks_.empty()) return !Share(marks_, says);
  return !isSame && (above_ > 0 || !says.empty());  // nothing told the rows apart
}

bool PressedThing::WasUnder(const PointerEvent& event) const {
  const Box* root = canvas_ ? canvas_->node().Get<Box>() : nullptr;
  if (!root) return false;
  const auto point = event.ray ? root->PointAt(*event.ray) : root->PointAt(event.position, canvas_->view());
  return point && area_.Contains(*point);
}
