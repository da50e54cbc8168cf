/*
 * Checks the words on world canvases against the user's view and returns one line for each fault.
 * A Look first gathers what can cover words, as plates in pixels: images on overlay canvases, then
 * the prompts' pills. Only then does it read the labels, lay a net of points over each, and count
 * how many fall under a plate, outside the picture or behind a collider. Labels that follow the
 * eye are also remembered, so that they can be compared with each other after the reading. The
 * passes share their lists and must keep this order, as each uses what the earlier ones filled.
 */
#include "tests/pictures/RoomWords.h"

#include <algorithm>
#include <vector>

#include "app/activity/characters/QueltSpeechBubble.h"
#include "app/activity/dialogues/DialogueBubble.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/panels/DotGrid.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/VisualArea.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/LetsNamesPast.h"
#include "app/people/players/QueltTagFacing.h"
#include "app/people/pointing/CreatorBillboard.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/QueltWorldPrompt.h"
#include "base/AlongGround.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Mover.h"
#include "engine/physics/Physics.h"
#include "engine/render/Material.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Veil.h"

using namespace Quelt::Creator;
using Quelt::UI::ClearOfCards, Quelt::UI::ScreenCard, Quelt::UI::ScreenPlaces;

namespace {

struct Plate {
  Rect area;  // in pixels
  bool round, folds;
  std::string name;
  const Node* canvas = nullptr;  // of a prompt: it may hide no other words

  // A round plate covers only the circle inside its square. With a plate of 100 by 100, a point 45
  // right of and 45 above the centre lies in the area but about 64 away, beyond the radius of 50,
  // so it stays uncovered.
  bool Covers(Vector2 at) const {
    if (!area.Contains(at)) return false;
    return !round || (at - area.center()).Length() < area.width / 2;
  }
};

// Icons are letters of a range of their own, and a figure alone is on many plates.
bool HasWords(const std::string& text) {
  // Bytes from 0xc3 up count as letters because they begin the UTF-8 form of letters such as "é",
  // while its second byte isn't counted again. So "5" has too few, and "42" has enough. Text that
  // begins with 0xee or 0xef is left out, as private-use characters start with these bytes.
  return std::ranges::count_if(text, [](unsigned char c) { return std::isalnum(c) || c >= 0xc3; }) >= 2 &&
         !text.starts_with("\xee") && !text.starts_with("\xef");
}

bool FollowsEye(const Node& canvas) {
  // One of these above the canvas is enough. Judge then holds its labels to the strict rules: any
  // plate over them counts, and so do the picture's edge and things in between.
  return canvas.Above<QueltTagFacing>() || canvas.Above<CreatorBillboard>() || canvas.Above<QueltWorldPrompt>() ||
         canvas.Above<QueltSpeechBubble>() || canvas.Above<DialogueBubble>();
}

// Whoever walks sees what hangs in the room glide back into the picture.
bool Walks() {
  constexpr float Least = 0.5f;  // metres a second
  const PlayerMovement* me = PlayerMovement::Instance();
  // Without a player or a mover this ends as false, so faults that walking would excuse are still
  // told.
  const auto* body = me ? me->node().Get<Mover>() : nullptr;
  return body && AlongGround(body->velocity()).Length() > Least;
}

class Look {
 public:
  std::string found;

  // Meant to run once for each Look, as nothing empties the lists or the text found. The camera is
  // kept as a pointer and has to live as long as the checks run.
  void Begin(const Camera& eye) {
    eye_ = &eye;
    picture_ = eye.Area();
    for (Canvas* canvas : Canvas::Sorted()) {
      if (canvas->kind() == Canvas::Kind::Overlay && canvas->enabled() && canvas->node().shown()) AddPlates(*canvas);
    }
    // Behind a veil no words of the room are there to be read, so nothing is found, whatever else
    // is open.
    if (isVeiled_) return;
    for (Canvas* canvas : Canvas::Sorted()) {
      // Prompts join the plates before the first label is read, since Judge looks only at the
      // plates gathered so far.
      if (canvas->enabled() && canvas->node().shown() && canvas->node().Get<QueltWorldPrompt>()) AddPrompt(*canvas);
    }
    for (Canvas* canvas : Canvas::Sorted()) {
      if (canvas->kind() == Canvas::Kind::World && canvas->enabled() && canvas->node().shown()) Read(*canvas, *canvas);
    }
    JudgePrompt();
    JudgeNeighbours();
  }

 private:
  // On phones, the task opens by itself while it is new, without its bar. It folds in seconds.
  static bool IsNews(const ScreenCard& task) {
    // Anywhere but on a phone there is no bar to ask for, so the answer is no and the task counts
    // as something that folds.
    const Node* bar = DeviceManager::IsMobile() ? task.node().Find("Bar") : nullptr;
    return bar && !bar->active();
  }

  void AddPlates(Canvas& canvas) {
    constexpr float Least = 1500;  // pixels
    for (const Canvas::Part& part : canvas.Parts()) {
      // Plates of nested canvases land in the same list, and a veil found in one counts for the
      // whole picture.
      if (part.canvas) AddPlates(*part.canvas);
      if (const auto* board = part.visual ? dynamic_cast<const DotGrid*>(part.visual) : nullptr)
        isVeiled_ = isVeiled_ || IsVeil(SeenArea(board->node(), board->box().rect()), board->ground.a);
      const auto* image = part.visual && part.visual->enabled() ? dynamic_cast<const Image*>(part.visual) : nullptr;
      if (!image) continue;
      // The three alphas multiply, so several mild ones can make an image too faint to count: 0.5
      // * 0.8 * 0.7 is 0.28, below the 0.3 that a plate needs.
      const float strength = Group::Of(image->node()).alpha * image->color().a * image->tint().a;
      const Rect area = SeenArea(image->node(), image->box().rect());
      isVeiled_ = isVeiled_ || IsVeil(area, strength);
      if (strength < 0.3f || area.width * area.height < Least) continue;
      const Node& node = image->node();
      const auto* card = node.Above<ScreenCard>();
      bool folds = card && card == ScreenPlaces::Task() && !IsNews(*card);
      // The map is known by the name of the image's node or of a node above it, so its small parts
      // fold with it.
      for (const Node* above = &node; above; above = above->parent()) folds = folds || above->name == "Map";
      // Sides that differ by less than two pixels make a plate round: 64 by 64 is a disc, 300 by
      // 64 is not.
      plates_.push_back({area, std::abs(area.width - area.height) < 2, folds,
                         (node.parent() ? node.parent()->name + "/" : "") + node.name});
    }
  }

  // The pill's area comes as shares of the picture and is turned into pixels here: a share of 0.25
  // in a picture 1280 wide is 320. It's marked as folding so that signs are tested against it too,
  // and it carries its canvas so that Judge can spare the prompt's own words.
  void AddPrompt(const Canvas& canvas) {
    const Node& pill = *canvas.node().Child("Pill");
    const std::optional<Rect> share = Quelt::UI::ClearOfCards::AreaOf(*pill.Get<Box>(), *eye_);
    if (!share || Group::Of(pill).alpha < 0.5f) return;
    plates_.push_back({{picture_.x + share->x * picture_.width, picture_.y + share->y * picture_.height,
                        share->width * picture_.width, share->height * picture_.height},
                       false,
                       true,
                       "a prompt",
                       &canvas.node()});
  }

  // While this goes down into nested canvases, the root stays the outermost one, because what
  // follows the eye and whose plate is whose are decided by the root.
  void Read(Canvas& canvas, const Canvas& root) {
    // Names never stay half seen: such a one is just going, for a card that has opened over it.
    const float least = root.node().Above<QueltTagFacing>() ? 0.98f : 0.5f;
    for (const Canvas::Part& part : canvas.Parts()) {
      if (part.canvas) {
        Read(*part.canvas, root);
      } else if (const auto* label = dynamic_cast<const Label*>(part.visual);
                 label && label->enabled() && Group::Of(label->node()).alpha > least && label->color().a > 0.2f &&
                 HasWords(label->text())) {
        Judge(*label, root);
      }
    }
  }

  // Points all over the words, in the room and in pixels; none where a part of them is behind the eye.
  struct Dot {
    Vector3 place;
    Vector2 seen;
  };
  // The 72 points are the centres of 24 by 3 equal cells, row by row, so the first and the last
  // lie at opposite corners. Judge and Remember rely on that order to find the middle and the
  // extent of the words.
  std::vector<Dot> DotsOf(const Label& label) const {
    constexpr int Columns = 24, Rows = 3;
    const Rect area = VisualArea(label);
    std::vector<Dot> dots;
    for (int i = 0; i < Columns * Rows; ++i) {
      const Vector3 place =
          label.node().world().Point({area.x + area.width * (static_cast<float>(i % Columns) + 0.5f) / Columns,
                                      area.y + area.height * (static_cast<float>(i / Columns) + 0.5f) / Rows, 0});
      const Vector3 seen = eye_->ToScreen(place);
      // A single point behind the eye empties the whole list, and Judge then leaves the label
      // alone.
      if (seen.z <= 0) return {};
      dots.push_back({place, {seen.x, seen.y}});
    }
    return dots;
  }

  // Divides the height of the letters by the height that the eye takes in at their distance. With
  // a field of view of 60 degrees, letters of 0.1 m fill about 0.017 of the picture at 5 m, which
  // is enough, but 0.012 at 7 m, which isn't.
  bool IsLargeEnough(const Label& label, Vector3 middle) const {
    constexpr float Least = 0.014f;  // of the picture's height
    const float height = label.layout().size() * label.node().world().Direction({0, 1, 0}).Length(),
                away = eye_->ToScreen(middle).z;
    return height / (2 * away * std::tan(eye_->fieldOfView * ToRadians / 2)) > Least;
  }

  // Either condition is enough, and Judge then casts no rays for the label, since things before it
  // don't hide it.
  static bool IsDrawnOver(const Label& label, const Canvas& root) {
    const auto* over = root.node().Get<OverWorld>();
    return (over && over->enabled()) || label.material()->GetVector("_ZTest").x == 8;
  }

  bool IsBehind(Vector3 place, const Node& words) const {
    const Vector3 from = eye_->node().position(), way = place - from;
    // The ray ends a little before the words, so that what they hang on doesn't count as hiding
    // them. Colliders that sight passes through, or that let names past, are skipped and the
    // search goes on behind them.
    return Physics::Nearest({from, way}, way.Length() - QueltSight::Short,
                            {Physics::Filter::Usual, Physics::Filter::Pass},
                            [&](const Collider& one) {
                              return !QueltSight::Passable(one, &words) && !one.node().Get<LetsNamesPast>();
                            })
        .has_value();
  }

  // Of what stands there, only signs count that are large enough to look at.
  static bool IsSign(Vector2 seen) {
    constexpr float Least = 0.021f;  // of the square of the screen's height, as for the task that makes way for them
    const float height = Screen::Size().y;
    // On a screen 720 high the least area is about 10,900 square pixels, so a sign of 150 by 80
    // counts and one of 120 by 80 doesn't.
    return std::ranges::any_of(Quelt::UI::WordsInRoom::Now(), [&](const Rect& sign) {
      return sign.Contains(seen) && sign.width * sign.height > Least * height * height;
    });
  }

  void Judge(const Label& label, const Canvas& root) {
    constexpr float Farthest = 15, Own = 0.5f, Some = 0.06f;  // metres; a share of the words
    // The cheap tests come first: no points, too far, too small or no sign, and the label is
    // dropped before any ray is cast.
    const std::vector<Dot> dots = DotsOf(label);
    if (dots.empty()) return;
    const Vector3 from = eye_->node().position(), middle = (dots.front().place + dots.back().place) * 0.5f;
    const Vector2 seen = (dots.front().seen + dots.back().seen) / 2;
    if (Distance(from, middle) > Farthest || !IsLargeEnough(label, middle)) return;
    const bool follows = FollowsEye(root.node()), isOver = IsDrawnOver(label, root);
    if (!follows && !IsSign(seen)) return;
    size_t outside = 0, hidden = 0, covered = 0;
    std::string by;
    for (const Dot& dot : dots) {
      outside += !picture_.Contains(dot.seen);
      const auto plate = std::ranges::find_if(plates_, [&](const Plate& one) {
        // Words that follow the eye are tested against every plate, signs only against those that
        // fold. A prompt's pill never counts against the words on its own canvas.
        return (follows || one.folds) && one.canvas != &root.node() && one.Covers(dot.seen);
      });
      covered += plate != plates_.end();
      // If several plates lie over the words, the one met at the last covered point is named.
      if (plate != plates_.end()) by = plate->name;
      // The body below a name reaches up to it.
      const Vector3 before = follows ? dot.place - (dot.place - from).Unit() * Own : dot.place;
      hidden += !isOver && IsBehind(before, root.node());
    }
    const auto share = [&](size_t count) { return static_cast<float>(count) / static_cast<float>(dots.size()); };
    // Of 72 points, 5 or more make a fault and 68 or more count as the whole. Words hidden or
    // outside as a whole are dropped here, since nobody expects to read them from this spot.
    if (share(hidden) > 1 - Some || share(outside) > 1 - Some) return;  // behind a wall, or nowhere in the picture
    // Words that follow the eye are let go when they are covered as a whole, but a sign is told
    // even then.
    if (share(covered) > Some && (share(covered) < 1 - Some || !follows)) Say("under " + by, label);
    if (follows && share(outside) > Some && !Walks()) Say("cut by the edge", label);
    if (follows && share(hidden) > Some) Say("behind a thing", label);
    if (follows) Remember(label, root, dots);
  }

  // Nothing that follows the eye lies on anything else that does: one would read neither.
  void Remember(const Label& label, const Canvas& root, const std::vector<Dot>& dots) {
    // The image around the label stands for it, so that two plates count as touching even where
    // their letters don't. Without one, the span from the first point to the last is used.
    const auto* plate = label.node().Above<Image>();
    const std::optional<Rect> share = plate ? ClearOfCards::AreaOf(plate->box(), *eye_) : std::nullopt;
    const Vector2 low = dots.front().seen, high = dots.back().seen;
    shown_.push_back({share ? FromShare(*share, picture_) : Rect{low.x, low.y, high.x - low.x, high.y - low.y}, &label,
                      &root.node()});
  }
  void JudgeNeighbours() {
    constexpr float Edge = 2;  // pixels
    for (size_t i = 0; i < shown_.size(); ++i) {
      const Shown& one = shown_[i];
      // Shrinking one of the two by two pixels on each side lets plates meet at their edges
      // without a fault.
      const Rect inside{one.area.x + Edge, one.area.y + Edge, one.area.width - 2 * Edge, one.area.height - 2 * Edge};
      // Looking only at later entries tests each pair once, and labels of the same root may
      // overlap.
      const auto other =
          std::find_if(shown_.begin() + static_cast<std::ptrdiff_t>(i) + 1, shown_.end(),
                       [&](const Shown& two) { return two.root != one.root && Overlap(two.area, inside); });
      if (other != shown_.end()) Say("on \"" + FirstLine(*other->label) + "\"", *one.label);
    }
  }

  // Nobody should have to look for what a prompt is about. What lies at one's feet, below the picture, needs no search.
  void JudgePrompt() {
    constexpr float Finger = 0.2f;  // of the picture's height
    const QueltInteractable* focused = QueltInteractable::Focused();
    const Node* prompt = focused ? focused->PromptTransform() : nullptr;
    const std::optional<Rect> plate =
        prompt ? ClearOfCards::AreaOf(*prompt->Child("Pill")->Get<Box>(), *eye_) : std::nullopt;
    constexpr float Seen = 0.5f;  // it may be going just then
    // The missing plate has to be tested first: it also stands for a missing prompt, which the
    // rest of the line reads.
    if (!plate || prompt->Get<QueltWorldPrompt>()->ofOneself || Group::Of(*prompt->Child("Pill")).alpha < Seen) return;
    Bounds thing;
    prompt->Get<QueltWorldPrompt>()->thing(thing);
    const Rect seen = QueltSight::OnScreen(*eye_, thing);
    const Rect area{picture_.x + plate->x * picture_.width, picture_.y + plate->y * picture_.height,
                    plate->width * picture_.width, plate->height * picture_.height};
    const Label& words = *prompt->Find("Label")->Get<Label>();
    if (seen.width <= 0 || seen.height <= 0) {
      if (!QueltSight::Noticed(&focused->Target(), thing)) Say("about what isn't in the picture", words);
      return;
    }
    // In a picture 720 high, the prompt may be up to 144 pixels away from its thing.
    if (GapBetween(area, seen).Length() > Finger * picture_.height && !Walks()) Say("far from its thing", words);
  }

  static std::string FirstLine(const Label& label) { return label.text().substr(0, label.text().find('\n')); }
  void Say(const std::string& fault, const Label& label) {
    found += "in the room, " + fault + ": " + FirstLine(label) + "\n";
  }

  struct Shown {
    Rect area;  // of its plate, in pixels
    const Label* label;
    const Node* root;
  };
  std::vector<Shown> shown_;  // that follow the eye, and can be read

  const Camera* eye_ = nullptr;
  Rect picture_;
  std::vector<Plate> plates_;
  bool isVeiled_ = false;
};

}  // namespace

std::string RoomWordFaults() {
  const Camera* eye = QueltViewer::Camera();
  if (!eye || DeviceManager::IsHeadset()) return {};
  // A fresh Look for each call, so that no plates or faults of an earlier picture are carried
  // over.
  Look look;
  look.Begin(*eye);
  return look.found;
}
