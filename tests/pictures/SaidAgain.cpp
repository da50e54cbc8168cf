#include "tests/pictures/SaidAgain.h"

#include <algorithm>
#include <map>
#include <set>

#include "app/interface/widgets/QueltButton.h"
#include "base/Text.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Screen.h"

namespace {

constexpr size_t Shortest = 4;  // letters
constexpr float Close = 0.22f;  // of the screen's height, from one text to the next
constexpr size_t Sentence = 5;  // long words that make one
constexpr float Alike = 0.7f;   // of its long words that another one has, too

using Way = std::vector<const Node*>;  // from the top down to a label

Way WayTo(const Label& label) {
  Way way;
  for (const Node* at = &label.node(); at; at = at->parent()) way.push_back(at);
  std::ranges::reverse(way);
  return way;
}

// Rows are called by their kind, and often by what they show: "Page (Welcome)", "Item_42".
std::string_view Kind(const Node& node) { return std::string_view(node.name).substr(0, node.name.find_first_of("_(")); }

// Whether two labels are the same piece of two rows of a list: a name above all cells would say it once, but rows are
// read one by one.
bool SameColumn(const Way& one, const Way& other) {
  if (one.size() != other.size()) return false;
  for (size_t i = 0; i < one.size(); ++i) {
    const bool areCards = i + 2 < one.size() && one[i]->parent() == other[i]->parent();  // they may go by their title
    if (one[i] != other[i] && Kind(*one[i]) != Kind(*other[i]) && !areCards) return false;
  }
  return true;
}

// Whether two labels are the same piece of rows in two lists: one may have all things, the other those that run.
bool SameInTwoLists(const Way& one, const Way& other) {
  constexpr size_t Row = 2;  // from the end: one presses what the label names
  if (one.size() <= Row || other.size() <= Row) return false;
  const Node &first = *one[one.size() - Row], &second = *other[other.size() - Row];
  const auto isRow = [](const Node& row) { return row.Get<RowLayout>() && row.Get<Button>(); };
  return one.back()->name == other.back()->name && first.name == second.name && isRow(first) && isRow(second) &&
         first.parent() != second.parent();
}

// A button says what will happen, in words that its place explains. A chosen tab is a heading.
bool IsOnButton(const Label& label) {
  const auto* button = label.node().Above<Quelt::UI::QueltButton>();
  return button && button->label == &label && !button->selected();
}

// What is chosen from a list goes by its name, however often that is said.
bool IsChosen(const Label& label) { return label.node().Above<DropDown>(); }

// A row that one has opened sums up what the fields right below it set.
bool IsSumOf(const Way& row, const Way& field) {
  const auto [first, second] = std::ranges::mismatch(row, field);
  if (first == row.begin() || first == row.end() || second == field.end()) return false;
  const Node &line = **first, &fields = **second;
  const auto& all = line.parent()->children();
  const auto next = std::ranges::find(all, &line) + 1;
  return line.Get<Button>() && next != all.end() && *next == &fields && field.back()->Above<DropDown>();
}

// The small tag beside a name says what kind of thing it is.
bool IsTag(const Label& label) { return label.node().parent() && label.node().parent()->name == "Pill"; }

// One below the other. Side by side, one may be where it was chosen, the other the heading of what came with it.
bool IsBelow(const Rect& a, const Rect& b) {
  constexpr float Some = 0.1f;  // of the shorter one: their ends may meet
  const float apart = std::max({a.y - b.top(), b.y - a.top(), 0.0f});
  const float common = std::min(a.right(), b.right()) - std::max(a.x, b.x);
  return common > Some * std::min(a.width, b.width) && apart < Close * Screen::Size().y;
}

bool IsHeading(const Way& way) { return way[way.size() - 2]->name == "Head"; }

// The head of a column in a table. What sums up its figures above has the same name.
bool IsColumnHead(const Label& label) {
  constexpr ptrdiff_t Fewest = 3;  // columns
  const Node* head = label.node().parent();
  return head && head->name == "Head" && std::ranges::count_if(head->children(), [](const Node* one) {
                                           return one->active() && one->Get<Label>();
                                         }) >= Fewest;
}

std::set<std::string> LongWords(const std::string& text) {
  std::set<std::string> words;
  std::string word;
  bool mark = false;  // "<b>"
  std::string spaced = Text::Lower(text) + " ";
  for (const std::string_view narrow : {"\u00a0", "\u202f"}) {  // spaces at which no line breaks: "100 %"
    for (size_t at; (at = spaced.find(narrow)) != std::string::npos;) spaced.replace(at, narrow.size(), " ");
  }
  for (const char letter : spaced) {
    mark = letter == '<' || (mark && letter != '>');
    if (!mark && (std::isalnum(static_cast<unsigned char>(letter)) || letter < 0)) {
      word += letter;
    } else if (std::string whole = std::exchange(word, {}); whole.size() >= Shortest) {
      words.insert(std::move(whole));
    }
  }
  return words;
}

// What one looks for, or filters by, is found under the same words.
bool IsSearched(const Way& way) {
  return std::ranges::any_of(way, [](const Node* at) { return at->name.starts_with("Search") || at->name == "Kinds"; });
}

// Where a text stands: "ObjectPanel ... Head/Words".
std::string Place(const Way& way) {
  return way[0]->name + " ... " + way[way.size() - 2]->name + "/" + way.back()->name;
}

}  // namespace

std::string SaidAgain(const std::vector<ReadWords>& all) {
  struct Said {
    const ReadWords* words;
    Way way;
  };
  std::map<std::string, std::vector<Said>> same;
  std::map<std::string, std::set<std::string>> sentences;
  for (const ReadWords& one : all) {
    const std::string text = Text::Lower(Text::Trim(one.label->text()));
    const std::set<std::string> words = LongWords(text);
    if (words.empty() || IsTag(*one.label) || IsOnButton(*one.label)) continue;
    if (words.size() >= Sentence && one.isOurs) sentences[text] = words;
    Way way = WayTo(*one.label);
    if (IsSearched(way)) continue;
    std::vector<Said>& places = same[text];
    const bool chosen = IsChosen(*one.label);
    if (std::ranges::none_of(places, [&](const Said& other) {
          return SameColumn(way, other.way) || (!one.isOurs && SameInTwoLists(way, other.way)) ||
                 (chosen && IsChosen(*other.words->label));
        }))
      places.push_back({&one, std::move(way)});
  }
  std::string found;
  for (const auto& [text, places] : same) {
    bool often = std::ranges::count_if(places, [](const Said& one) { return !IsChosen(*one.words->label); }) > 2;
    for (const Said& one : places) {
      for (const Said& other : places) {
        if (&one >= &other || IsColumnHead(*one.words->label) != IsColumnHead(*other.words->label)) continue;
        if (IsSumOf(one.way, other.way) || IsSumOf(other.way, one.way)) continue;
        often = often || IsBelow(one.words->area, other.words->area) || (IsHeading(one.way) && IsHeading(other.way));
      }
    }
    if (!often) continue;
    found += "said " + std::to_string(places.size()) + " times: " + text.substr(0, text.find('\n')) + " (";
    for (const Said& one : places) found += (&one == places.data() ? "" : ", ") + Place(one.way);
    found += ")\n";
  }
  for (auto one = sentences.begin(); one != sentences.end(); ++one) {
    for (auto other = std::next(one); other != sentences.end(); ++other) {
      const auto common = std::ranges::count_if(one->second, [&](auto& word) { return other->second.contains(word); });
      const size_t least = std::min(one->second.size(), other->second.size());
      if (static_cast<float>(common) >= Alike * static_cast<float>(least))
        found += "said in two ways: " + one->first + " | " + other->first + "\n";
    }
  }
  return found;
}
