#include "tests/pictures/WordFaults.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <map>
#include <set>
#include <vector>

#include "app/activity/characters/QueltSpeechBubble.h"
#include "app/activity/dialogues/DialogueBubble.h"
#include "app/activity/present/studio/CutscenePreview.h"
#include "app/classroom/tours/QueltCoachDim.h"
#include "app/gallery/Gallery.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/ScreenCard.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/DotGrid.h"
#include "app/interface/panels/ZoomBoard.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/VisualArea.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/people/players/QueltTagFacing.h"
#include "app/people/pointing/QueltWorldPrompt.h"
#include "base/Rects.h"
#include "base/Text.h"
#include "base/data/Assets.h"
#include "base/data/Files.h"
#include "base/data/Json.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"
#include "engine/render/Camera.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/ForFingers.h"
#include "tests/pictures/LettersWorn.h"
#include "tests/pictures/NearEdges.h"
#include "tests/pictures/OutOfPlace.h"
#include "tests/pictures/RoomWords.h"
#include "tests/pictures/SaidAgain.h"
#include "tests/pictures/SmallBlocks.h"
#include "tests/pictures/Veil.h"

namespace {

// Languages are called as they call themselves, and a file that the first space brings along, or that somebody has
// added, keeps its name.
constexpr std::array<std::string_view, 5> SameEverywhere{"English", "Français", "Welcome", "Plan", "Table"};
constexpr float Drawn = 7.0f / 720;  // letters that nobody reads: a small picture of a page

// A tablet's screen is more than twice as high as a phone's, and its letters with it.
float SmallestHere() {
  using Quelt::UI::QueltPhoneSize;
  return QueltPhoneSize::LeastLetters * (QueltPhoneSize::IsPhone() ? 0.99f : 0.5f);
}

float Size(const Rect& area) { return area.width * area.height; }

// The texts that only the other language has.
const std::set<std::string>& OtherWords(const std::string& language) {
  static std::map<std::string, std::set<std::string>> all;
  if (all.empty()) {
    for (const char* code : {"en", "fr"}) {
      for (const auto& file : std::filesystem::directory_iterator(Assets::Path(std::string("text/") + code))) {
        const auto texts = ReadJson(Files::Read(file.path().string()).value_or("{}"));
        for (const auto& [key, text] : texts->items()) all[code].insert(text.get<std::string>());
      }
    }
    const std::set<std::string> english = all["en"];
    for (const std::string& text : all["fr"]) all["en"].erase(text);
    for (const std::string& text : english) all["fr"].erase(text);
    // What is English alone among these may be the French name of a thing: a table is a "Table" in both.
    for (const char* file : {"catalogue/fr.json", "lessons/things.fr.json"}) {
      const auto names = ReadJson(Files::Read(Assets::Path(file)).value_or("{}"));
      for (const auto& [name, french] : names->items()) all["en"].erase(french.get<std::string>());
    }
  }
  return all[language == "fr" ? "en" : "fr"];
}

// Whether a text is one of those, with whatever stands for its {0}.
bool IsAmong(const std::set<std::string>& texts, const std::string& shown) {
  if (texts.contains(shown)) return true;
  constexpr size_t Telling = 9;  // letters that such a text needs beside its places
  return std::ranges::any_of(texts, [&](const std::string& text) {
    size_t at = 0, from = 0, letters = 0;
    if (text.find('{') == std::string::npos) return false;
    while (from <= text.size()) {
      const size_t place = std::min(text.find('{', from), text.size());
      const std::string piece = text.substr(from, place - from);
      const size_t found = place == text.size() && !piece.empty()
                               ? (shown.size() >= at + piece.size() && shown.ends_with(piece) ? at : std::string::npos)
                               : shown.find(piece, at);
      if (found == std::string::npos || (from == 0 && found != 0)) return false;
      letters += piece.size();
      at = found + piece.size();
      const size_t end = text.find('}', place);
      if (place == text.size() || end == std::string::npos) break;
      from = end + 1;
    }
    return letters >= Telling;
  });
}

// The page of a sheet that these words stand on.
const Node* SheetAround(const Node& words) {
  for (const Node* at = &words; at; at = at->parent()) {
    if (at->name == "Page" && at->Child("Blocks")) return at;
  }
  return nullptr;
}

// What somebody wrote stays in their language, also where it is still what a template says. So does a notice that came
// before the language changed: it goes in seconds.
bool KeepsLanguage(const Label& label) {
  const auto* field = label.node().Above<TextField>();
  return (field && field->label() == &label) || label.node().Above<Quelt::UI::QueltToastItem>() ||
         SheetAround(label.node());
}

// News that came before the language changed: they, too, go in seconds.
bool IsNews(const Label& label) {
  const auto* card = label.node().Above<Quelt::UI::ScreenCard>();
  return card && card->node().name == "News";
}

// In the room: prompts, names and speech are as large on the screen from everywhere, within some metres.
bool KeepsItsSize(const Label& label) {
  constexpr float Far = 6;
  const Camera* eye = Camera::Main();
  const Node& node = label.node();
  return eye && Distance(eye->node().position(), node.position()) < Far &&
         (node.Above<QueltWorldPrompt>() || node.Above<QueltTagFacing>() ||
          node.Above<Quelt::Creator::DialogueBubble>() || node.Above<Quelt::Creator::QueltSpeechBubble>());
}

// Some things only keep something, far below the ground.
bool HasPlace(const Node& node) {
  constexpr float Deepest = -100;  // metres
  return node.position().y > Deepest;
}

// Of letters in the room, as a share of the screen's height; a large one for what is behind one's back.
float SeenSize(const Label& label) {
  const Vector3 from = label.node().position(), up = label.node().world().Direction({0, label.layout().size(), 0});
  const Vector3 low = Camera::Main()->ToScreen(from), high = Camera::Main()->ToScreen(from + up);
  return low.z <= 0 ? 1 : std::hypot(high.x - low.x, high.y - low.y) / Screen::Size().y;
}

// While a sheet is written, its whole page is a picture of it: what one taps there can be read beside it. So is the
// preview of a film.
bool IsDrawnSmall(const Label& label) {
  if (label.node().Above<Quelt::Creator::CutscenePreview>()) return true;
  for (const Node* at = &label.node(); at; at = at->parent()) {
    if (at->name == "Art" && at->localScale().x < 1) return true;  // a title card beside its words
  }
  const Node* sheet = SheetAround(label.node());
  return sheet && sheet->parent() && sheet->parent()->name == "Preview";
}

// On tablets, a map shows all its cards until somebody comes closer.
bool IsOnWholeMap(const Label& label) {
  const auto* board = label.node().Above<ZoomBoard>();
  return board && board->cards && board->IsFitted() && Quelt::UI::QueltPhoneSize::IsTablet();
}

// What somebody wrote about a thing, below its name in a list: one sees how it begins, and opens the thing to read on.
bool IsBelowName(const Label& label) {
  const Node* lines = label.node().parent();
  const auto* name = lines && lines->Get<ColumnLayout>() ? lines->children()[0]->Get<Label>() : nullptr;
  return name && name != &label && name->node().active() && !name->layout().cut();
}

class Finder {
 public:
  std::string found;
  bool onlyLanguage = false;

  void Look(Canvas& canvas) {
    const bool flat = canvas.Root().kind() == Canvas::Kind::Overlay;
    for (const Canvas::Part& part : canvas.Parts()) {
      if (part.canvas) {
        Look(*part.canvas);
      } else if (part.visual->enabled() && Group::Of(part.visual->node()).alpha > 0.5f) {
        if (const auto* label = dynamic_cast<const Label*>(part.visual)) {
          Read(*label, flat);
        } else if (const auto* image = dynamic_cast<const Image*>(part.visual); image && flat) {
          Cover(*image, image->color().a * image->tint().a);
        } else if (const auto* ground = dynamic_cast<const DotGrid*>(part.visual); ground && flat) {
          Cover(*ground, ground->ground.a);
        } else if (const auto* dim = dynamic_cast<const Quelt::Tutorial::QueltCoachDim*>(part.visual);
                   dim && flat && dim->color().a > 0.25f) {
          Forget();  // a tour points at one thing, and darkens all others
        }
      }
    }
  }

  // What is cut, but for what can be read whole on the same screen, as fields beside a map show it. Long names that
  // people gave are cut on every card; whoever opens it reads them.
  void Finish() {
    constexpr size_t LongestName = 40, Telling = 8;  // letters
    const std::string other = Quelt::UI::QueltLoc::Language() == "fr" ? "en" : "fr";
    std::vector<ReadWords> read;
    for (const Words& one : words_) {
      if (one.covered) {
        Say("covered", one.text);
        continue;
      }
      found += one.faults;
      if (!IsDrawnSmall(*one.label) && !SheetAround(one.label->node()))
        read.push_back({one.label, one.area, IsAmong(OtherWords(other), one.text)});
      if (one.cut && IsBelowName(*one.label) && !IsAmong(OtherWords(other), one.text)) continue;
      (one.cut ? cut_ : whole_).push_back(one.text);
    }
    found += SaidAgain(read);
    for (const std::string& text : cut_) {
      // What isn't translated yet stands in brackets on a map.
      const bool inBrackets = text.starts_with('(') && text.ends_with(')');
      const std::string bare = inBrackets ? text.substr(1, text.size() - 2) : text;
      const bool whole = !IsSign(text) && std::ranges::any_of(whole_, [&](const std::string& one) {
        return one.size() >= Telling && (one.find(bare) != std::string::npos || text.ends_with(one));
      });
      if (text.find("://") != std::string::npos) continue;  // one copies a link
      const bool ours = IsAmong(OtherWords(other), text);
      if (!whole && (ours || Text::Length(text) <= LongestName)) Say("cut", text);
    }
  }

 private:
  struct Words {
    std::string text;
    Rect area;
    bool cut;
    std::string faults;
    Rect left = area;  // that nothing covers
    bool covered = false;
    const Label* label = nullptr;
  };

  // Icons and small figures are no words: they only have to be whole, and no longer text says them again.
  static bool IsSign(const std::string& text) { return text.size() < 4; }

  // What is left of an area beside a part of it.
  static Rect Beside(const Rect& whole, const Rect& part) {
    const Rect strips[] = {{whole.x, whole.y, part.x - whole.x, whole.height},
                           {part.right(), whole.y, whole.right() - part.right(), whole.height},
                           {whole.x, whole.y, whole.width, part.y - whole.y},
                           {whole.x, part.top(), whole.width, whole.top() - part.top()}};
    return std::ranges::max(strips, {}, &Size);
  }

  static std::string Line(const char* fault, const std::string& text) {
    return std::string(fault) + ": " + text.substr(0, text.find('\n')) + "\n";
  }

  void Say(const char* fault, const std::string& text) { found += Line(fault, text); }

  void Read(const Label& label, bool flat) {
    const bool cut = label.layout().cut();
    if (label.color().a < 0.2f || (IsSign(label.text()) && !cut)) return;
    const Rect own = VisualArea(label), area = (flat ? SeenArea : PixelArea)(label.node(), own);
    constexpr float Readable = 0.3f;  // of a letter's height: of the next line of a list, one may see a hair
    const float letter = label.layout().size() * std::abs(label.node().world().Direction({0, 1, 0}).y);
    if (Size(area) < 1 || (flat ? area.height < Readable * letter : !HasPlace(label.node()))) return;
    const bool same = std::ranges::count(SameEverywhere, label.text()) > 0;
    if (!same && !KeepsLanguage(label) && !(onlyLanguage && IsNews(label)) &&
        IsAmong(OtherWords(Quelt::UI::QueltLoc::Language()), label.text()))
      Say("other language", label.text());
    if (onlyLanguage) return;
    if (!flat) {
      if (DeviceManager::IsMobile() && KeepsItsSize(label) && SeenSize(label) < SmallestHere())
        Say("small", label.text());
      return (cut ? cut_ : whole_).push_back(label.text());
    }
    std::string faults;
    const bool liesOverRoom = Quelt::UI::ScreenPieces::Has(label.node());  // all the time: films pass
    if (liesOverRoom && ShinesThrough(area, Group::Of(label.node()).alpha))
      faults += Line("room shines through", label.text());
    const float height = letter / Screen::Size().y;
    if (DeviceManager::IsMobile() && height < SmallestHere() && height > Drawn && !IsDrawnSmall(label) &&
        !IsOnWholeMap(label))
      faults += Line("small", label.text());
    if (Size(Common(area, {0, 0, Screen::Size().x, Screen::Size().y})) < Size(area) * 0.97f)
      faults += Line("off the screen", label.text());
    words_.push_back({label.text(), area, cut, faults, area, false, &label});
  }

  // Whether words stand on a plate that is fainter than those of a room's bars: a sign behind it would be read with
  // them. What fades as a whole comes or goes.
  bool ShinesThrough(const Rect& words, float alpha) const {
    constexpr float Bare = 0.3f, Enough = 0.98f;
    float open = 1;
    for (const auto& [area, strength] : plates_) {
      if (Size(Common(words, area)) > 0.9f * Size(words)) open *= 1 - std::min(strength / alpha, 1.0f);
    }
    return 1 - open > Bare && 1 - open < Enough;
  }

  // Behind a veil, or wholly under a card, nobody tries to read.
  void Cover(const Graphic& plate, float opacity) {
    const float strength = Group::Of(plate.node()).alpha * opacity;
    const Rect area = SeenArea(plate.node(), plate.box().rect());
    const bool isVeil = IsVeil(area, strength);
    if (!isVeil || strength >= Solid) plates_.emplace_back(area, strength);  // through a veil one is meant to see
    if (isVeil) return Forget();
    if (strength < 0.6f || onlyLanguage) return;
    for (Words& one : words_) {
      const Rect part = Common(one.left, area);
      if (Size(part) <= 0.1f * Size(one.area)) continue;
      one.covered = true;
      one.left = Beside(one.left, part);
    }
    std::erase_if(words_, [](const Words& one) { return one.covered && Size(one.left) < 0.03f * Size(one.area); });
  }

  void Forget() { words_.clear(); }

  std::vector<Words> words_;                    // that can be read so far
  static constexpr float Solid = 0.94f;         // nothing is read through it
  std::vector<std::pair<Rect, float>> plates_;  // and how solid they are
  std::vector<std::string> cut_, whole_;        // texts
};

}  // namespace

namespace {

// A window has one next step: whoever sees two has to choose before they have read anything.
std::string MainButtons(const Canvas& canvas) {
  if (canvas.node().name == "Samples") return {};  // samples of all buttons
  std::string names;
  int count = 0;
  for (const auto* button : canvas.node().AllBelow<Quelt::UI::QueltButton>(false)) {
    if (button->variant != Quelt::UI::ButtonVariant::Primary || !button->Usable()) continue;
    if (!button->node().shown() || Group::Of(button->node()).alpha < 0.5f) continue;
    if (button->node().Above<Quelt::UI::QueltCalmPanel>()) continue;
    if (button->node().name == "ListenVoice") continue;  // plays a sound, and leads nowhere
    names += (count++ ? ", " : "") + button->node().name;
  }
  return count > 1 ? "main buttons: " + names + "\n" : "";
}

}  // namespace

std::string WordFaults() {
  // Samples of every piece, in every state. (A house may have a gallery, too.)
  const Node* gallery = Scenes::Find("Gallery");
  if ((gallery && gallery->Get<Quelt::UI::Gallery>()) || Scenes::Find("Samples")) return {};
  // What became a phone on its way has some letters and measures of a desktop still. Phones are judged by pictures that
  // begin on one.
  if (DeviceManager::IsMobile() && DeviceManager::Ordered != DeviceManager::MOBILE) return {};
  Finder finder;
  if (DeviceManager::IsMobile()) finder.found = SmallBlocks(SmallestHere());
  for (Canvas* canvas : Canvas::Sorted()) {
    finder.Look(*canvas);
    if (canvas->kind() == Canvas::Kind::Overlay && canvas->enabled()) finder.found += MainButtons(*canvas);
  }
  finder.Finish();
  if (DeviceManager::IsMobile()) finder.found += HardToPress() + OutOfPlace();
  return finder.found + RoomWordFaults() + SmallForWearers() + NearEdges();
}

std::string OldWords() {
  Finder finder;
  finder.onlyLanguage = true;
  for (Canvas* canvas : Canvas::Sorted()) finder.Look(*canvas);
  return finder.found;
}
