/*
 * Gives boxes their sizes by working off queues. A change marks a box, which then waits for up to
 * four steps: widths are measured and arranged before heights, as heights can depend on them.
 * Measuring starts with the deepest box, and a changed wish queues the parent if that has a group;
 * arranging starts at the top, as parents hand sizes down. Each step may queue others, and Update
 * goes on until nothing waits or its limits are reached. The fitters and size settings at the end
 * mark their node when a value changes, and the fitters do their work while boxes are arranged.
 */
#include "engine/interface/canvas/Layout.h"

#include "base/PerRun.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/canvas/LayoutGroup.h"

namespace {

// Each value is an index into the queues and a bit in a box's waits. Advance tries them in this
// order.
enum Step : uint8_t { MeasureWidth, ArrangeWidth, MeasureHeight, ArrangeHeight, Steps };
Step Measure(int axis) { return axis ? MeasureHeight : MeasureWidth; }
Step Arrange(int axis) { return axis ? ArrangeHeight : ArrangeWidth; }

constexpr float LeastGap = 4, MostGap = 8;  // to the next, that count as a part of what is pressed

constexpr int MostLaps = 60;  // of one box in one pass: those that never settle go on in the next frame

int Depth(const Node& node) {
  int depth = 0;
  for (const Node* at = node.parent(); at; at = at->parent()) ++depth;
  return depth;
}

// Boxes that wait for one step, by their depth in the tree.
class Waiting {
 public:
  void Push(Box& box, int depth) {
    size_t at = static_cast<size_t>(depth);
    // Leaves spare levels, so that a deepening tree doesn't resize each time: a first box at depth
    // 3 makes 11 levels.
    if (at >= byDepth_.size()) byDepth_.resize(at + 8);
    byDepth_[at].push_back(Own<Box>(&box));
    // An empty queue starts its range anew at this depth.
    if (count_++ == 0) top_ = bottom_ = at;
    top_ = std::min(top_, at);
    bottom_ = std::max(bottom_, at);
  }
  Own<Box> Take(bool deepest, int& depth) {
    if (count_ == 0) return nullptr;
    // A reference, so the walk over empty levels also narrows the range for later calls. It ends
    // because count_ isn't 0, and so some level between top_ and bottom_ has a box.
    size_t& at = deepest ? bottom_ : top_;
    while (byDepth_[at].empty()) deepest ? --at : ++at;
    Own<Box> box = std::move(byDepth_[at].back());
    byDepth_[at].pop_back();
    --count_;
    depth = static_cast<int>(at);
    return box;
  }

 private:
  std::vector<std::vector<Own<Box>>> byDepth_;
  size_t count_ = 0, top_ = 0, bottom_ = 0;
};

struct Pass {
  Waiting waiting[Steps];
  std::vector<Own<Box>> later;
  uint32_t number = 0, arranged = 0;
  bool running = false, fingers = false;  // some canvas is for them
};
PerRun<Pass> pass;

}  // namespace

// Works on what boxes keep for the layout.
class LayoutPass {
 public:
  static Box* Parent(const Box& box) {
    Node* parent = box.node().parent();
    return parent ? parent->Get<Box>() : nullptr;
  }
  static LayoutGroup* GroupAbove(const Box& box) {
    Box* parent = Parent(box);
    return parent ? parent->layout_.group : nullptr;
  }

  static void Push(Step step, Box& box, int depth) {
    uint8_t bit = static_cast<uint8_t>(1 << step);
    // A box waits only once for each step. Advance clears the bit before it does the work, so that
    // the work may queue the same box again.
    if (box.layout_.waits & bit) return;
    box.layout_.waits |= bit;
    pass->waiting[step].Push(box, depth);
  }

  static void PushAll(Box& box) {
    int depth = Depth(box.node());
    Push(MeasureWidth, box, depth);
    Push(MeasureHeight, box, depth);
    if (!box.layout_.group && !box.layout_.fitters) return;
    Push(ArrangeWidth, box, depth);
    Push(ArrangeHeight, box, depth);
  }

  // Minimum, preferred and flexible size are settled separately: the highest priority that gives a
  // value wins, and among equals the largest value. Negative values are no answer. With a minimum
  // of 30 at priority 0, then 20 and 25 at priority 1, the result is 25.
  static Sizes Ask(Box& box, int axis) {
    Sizes best, inside;
    int priority[3] = {INT_MIN, INT_MIN, INT_MIN};
    for (const Own<Component>& component : box.node().components()) {
      Sizer* sizer = component->ActiveAndEnabled() ? As<Sizer>(*component) : nullptr;
      if (!sizer) continue;
      Sizes wants = sizer->Wants(axis);
      int own = sizer->SizePriority();
      // Kept aside, as a size with a higher priority may win over what the group needs for its
      // children.
      if (sizer == box.layout_.group) inside = wants;
      float* results[] = {&best.min, &best.preferred, &best.flexible};
      const float values[] = {wants.min, wants.preferred, wants.flexible};
      for (int i = 0; i < 3; ++i) {
        if (values[i] < 0 || own < priority[i]) continue;
        *results[i] = own > priority[i] ? values[i] : std::max(*results[i], values[i]);
        priority[i] = own;
      }
    }
    best.min = std::max(best.min, 0.0f);
    best.preferred = std::max(best.preferred, best.min);
    best.flexible = std::max(best.flexible, 0.0f);
    if (pass->fingers) KeepApart(box, axis, inside, best);
    return best;
  }

  // A slider is no button, but it is pressed as well. Lists only move.
  static bool IsPressed(Node& node) {
    return Events::Handles<ClickHandler>(node) ||
           (Events::Handles<DownHandler>(node) && Events::Handles<DragHandler>(node));
  }

  // What moves or is pressed is a little larger or smaller for a moment: that doesn't count.
  static float GrowthOf(const Node& node, const Canvas& root) {
    constexpr float Plate = 1.1f;
    float growth = 1;
    for (const Node* at = &node; at && at != &root.node(); at = at->parent()) {
      // Scales of 1.5 and 1.05 on the way up give 1.5, since 1.05 isn't above Plate.
      if (at->localScale().x > Plate) growth *= at->localScale().x;
    }
    return growth;
  }

  // Relies on marks that the children got when they were measured, which is why deeper boxes have
  // to come first. KeepApart marks this box in turn, so the mark climbs through nested groups.
  static bool HoldsPressed(const Box& box) {
    if (!box.layout_.group) return false;
    return std::ranges::any_of(box.node().children(), [](const Node* child) {
      const Box* item = child->active() ? child->Get<Box>() : nullptr;
      return item && item->layout_.forFingers;
    });
  }

  // Whether nothing else in its row or column can be pressed. A field below its name is as high as the buttons beside.
  static bool IsAloneIn(const LayoutGroup& line, const Box& box) {
    // A group beside it counts as pressed, whatever it holds.
    return std::ranges::none_of(line.node().children(), [&](Node* child) {
      const Box* item = child->active() ? child->Get<Box>() : nullptr;
      return item && item != &box && (item->layout_.group || IsPressed(*child));
    });
  }

  // What is pressed, with the gap to its neighbour, is as large as a finger needs it. Rows and cards of a fixed height
  // grow with what they hold.
  static void KeepApart(Box& box, int axis, const Sizes& inside, Sizes& wants) {
    const Canvas* canvas = Canvas::Of(box.node());
    const float finger = canvas ? canvas->finger() : 0;
    if (finger <= 0) return;
    const bool pressed = IsPressed(box.node()), holds = HoldsPressed(box);
    box.layout_.forFingers = pressed || holds;
    // Only heights: a fixed height must not be less than what the group needs for the pressed
    // things in it.
    float least = holds && axis == 1 ? inside.min : 0;
    if (pressed) {
      const LayoutGroup* above = GroupAbove(box);
      // Only a line that runs along this axis has its spacing here: a row for widths, a column for
      // heights. Otherwise LeastGap is taken.
      const auto* line = axis ? static_cast<const LineLayout*>(dynamic_cast<const ColumnLayout*>(above))
                              : dynamic_cast<const RowLayout*>(above);
      const float gap = line && !IsAloneIn(*line, box) ? std::clamp(line->spacing(), 0.0f, MostGap) : LeastGap;
      const bool isWhole = axis == 1 && canvas->fingerIsDrawn();
      // For a finger of 44 at scale 1, a spacing of 6 leaves 38, and one of 12, cut to MostGap,
      // leaves 36. Where the canvas draws the finger's whole height, heights stay at 44.
      least = std::max(least, finger / GrowthOf(box.node(), canvas->Root()) - (isWhole ? 0 : gap));
    }
    wants.min = std::max(wants.min, least);
    wants.preferred = std::max(wants.preferred, wants.min);
  }

  static Sizes Known(Box& box, int axis) {
    BoxLayout& own = box.layout_;
    if (own.known[axis] && !(own.waits & 1 << Measure(axis))) return own.wants[axis];
    Sizes now = Ask(box, axis);
    // If the new wish were stored here, MeasureBox would see no difference and leave the parent as
    // it was.
    if (own.waits & 1 << Measure(axis)) return now;  // the pass will find the change and tell those above
    own.wants[axis] = now;
    own.known[axis] = true;
    return now;
  }

  static void MeasureBox(Box& box, int axis, int depth) {
    BoxLayout& own = box.layout_;
    Box* parent = Parent(box);
    bool above = parent && parent->layout_.group;
    if (!box.node().shown() || (!above && !own.fitters)) {
      own.known[axis] = false;  // nobody asks
      return;
    }
    Sizes now = Ask(box, axis);
    // The climb ends here if the wish is the same as before. A box that wasn't known counts as
    // changed, whatever its old values say.
    if (std::exchange(own.known[axis], true) && own.wants[axis] == now) return;
    own.wants[axis] = now;
    if (own.fitters) Push(Arrange(axis), box, depth);
    if (!above) return;
    Push(Measure(axis), *parent, depth - 1);
    Push(Arrange(axis), *parent, depth - 1);
    if (axis == 0) Push(MeasureHeight, *parent, depth - 1);  // other widths may need more or fewer lines
  }

  static void ArrangeBox(Box& box, int axis) {
    if (!box.node().shown()) return;
    // Fitters come before the group, which shares out the size that they set.
    if (box.layout_.fitters) {
      auto components = box.node().components();
      for (size_t i = 0; i < components.size(); ++i) {
        Fitter* fitter = As<Fitter>(*components[i]);
        if (fitter && fitter->ActiveAndEnabled()) fitter->Fit(axis);
      }
    }
    ++pass->arranged;
    if (box.layout_.group) box.layout_.group->Arrange(axis);
  }

  // One step of one box: the earliest step that anything waits for.
  static bool Advance() {
    // Begins at the first step each time, so a width that is queued while heights are worked on
    // comes before further heights.
    for (uint8_t step = 0; step < Steps; ++step) {
      bool measure = step == MeasureWidth || step == MeasureHeight;
      int depth = 0, axis = step >= MeasureHeight;
      Own<Box> box = pass->waiting[step].Take(measure, depth);
      if (!box) continue;
      BoxLayout& own = box->layout_;
      own.waits &= static_cast<uint8_t>(~(1 << step));
      // It may have ended while it waited. That still answers true, as other boxes may be waiting.
      if (box->Ended()) return true;
      // The first step of a box in a new pass sets its laps back to 0.
      if (std::exchange(own.pass, pass->number) != pass->number) own.laps = 0;
      // All four steps share this count: the 61st in one pass puts the box off, and Update queues
      // it again once its rounds are over.
      if (++own.laps > MostLaps) {
        pass->later.push_back(std::move(box));
        return true;
      }
      measure ? MeasureBox(*box, axis, depth) : ArrangeBox(*box, axis);
      return true;
    }
    return false;
  }

  static void Resized(Box& box, bool width, bool height) {
    BoxLayout& own = box.layout_;
    Box* parent = Parent(box);
    LayoutGroup* above = parent ? parent->layout_.group : nullptr;
    if (!own.group && !own.fitters && !above) return;
    int depth = Depth(box.node());
    for (int axis = 0; axis < 2; ++axis) {
      if (!(axis ? height : width)) continue;
      if (own.group || own.fitters) Push(Arrange(axis), box, depth);
      // A group that controls this axis sets the size itself, so a change of it is no news. One
      // that leaves the size to its items has to measure and arrange again.
      if (above && !above->Controls(axis)) {
        Push(Measure(axis), *parent, depth - 1);
        Push(Arrange(axis), *parent, depth - 1);
      }
    }
    // The box's own wish for height may depend on its width, even if its height stayed the same.
    if (width) Push(MeasureHeight, box, depth);
  }
};

void Layout::Resized(Box& box, bool width, bool height) { LayoutPass::Resized(box, width, height); }
Sizes Layout::Wants(Box& box, int axis) { return LayoutPass::Known(box, axis); }

uint32_t Layout::Arranged() { return pass->arranged; }

void Layout::Mark(Node& node) {
  if (!node.shown()) return;
  if (Box* box = node.Get<Box>()) LayoutPass::PushAll(*box);
}

void Layout::FollowFinger(Canvas& canvas) {
  // Stays on once it is set. Each box still asks its own canvas, and a finger of 0 there leaves
  // its wishes alone. Boxes measured earlier don't know this rule yet, hence the marks.
  pass->fingers = true;
  for (const Box* box : canvas.node().AllBelow<Box>(false)) Mark(box->node());
}

void Layout::Rebuild(Node& node) {
  Mark(node);
  // Settles everything that waits, not just this node.
  Update();
}

void Layout::Update() {
  Pass& now = pass;
  if (std::exchange(now.running, true)) {  // asked for by a handler or a group: what waits is done at once
    while (LayoutPass::Advance()) {}
    return;
  }
  ++now.number;
  for (int round = 0; round < 10; ++round) {
    BoxChanges changes;  // who hears of them finds every box at its final size, and may mark further ones
    if (round == 0) Canvas::FitAll();
    // The first round doesn't end the loop even if nothing waits, as those who hear of what FitAll
    // changed may still mark boxes. After ten rounds, what still waits is left for the next call.
    if (!LayoutPass::Advance() && round > 0) break;
    while (LayoutPass::Advance()) {}
  }
  now.running = false;
  // Queued only after the rounds: inside them, a box that doesn't settle would be taken and put
  // off over and over.
  for (const Own<Box>& box : now.later) {
    if (!box->Ended()) LayoutPass::PushAll(*box);
  }
  now.later.clear();
}

// ---- what sits beside a box

void Fitter::OnEnable() {
  // A count and no flag, since a node may have several fitters; OnDisable takes one off again.
  ++node().Need<Box>().layout_.fitters;
  Layout::Mark(node());
}

void Fitter::OnDisable() {
  if (Box* box = node().Get<Box>()) --box->layout_.fitters;
}

LayoutSize& LayoutSize::Set(int axis, float Sizes::* field, float value) {
  // The same value again marks nothing, so it may be set in every frame without causing work.
  if (sizes_[axis].*field != value) {
    sizes_[axis].*field = value;
    if (ActiveAndEnabled()) Layout::Mark(node());
  }
  return *this;
}

LayoutSize& LayoutSize::SetPriority(int priority) {
  if (priority != priority_) {
    priority_ = priority;
    if (ActiveAndEnabled()) Layout::Mark(node());
  }
  return *this;
}

LayoutSize& LayoutSize::SetIgnored(bool ignored) {
  if (ignored == ignored_) return *this;
  ignored_ = ignored;
  Node* parent = node().parent();
  // Whether it is ignored concerns the group above and not this box's own wishes, so that group
  // has to gather its items again.
  if (LayoutGroup* group = parent ? parent->Get<LayoutGroup>() : nullptr) group->ForgetItems();
  return *this;
}

ContentFitter& ContentFitter::Set(int axis, enum Fit fit) {
  if (fits_[axis] != fit) {
    fits_[axis] = fit;
    if (ActiveAndEnabled()) Layout::Mark(node());
  }
  return *this;
}

void ContentFitter::Fit(int axis) {
  if (fits_[axis] == Free) return;
  Box& box = *node().Get<Box>();
  // Takes the stored wish if it is up to date, and otherwise asks the components anew.
  Sizes wants = Layout::Wants(box, axis);
  box.SetSize(axis, fits_[axis] == Min ? wants.min : wants.preferred);
}

AspectFitter& AspectFitter::SetMode(Mode mode) {
  mode_ = mode;
  if (ActiveAndEnabled()) Layout::Mark(node());
  return *this;
}

AspectFitter& AspectFitter::SetAspect(float widthByHeight) {
  // Has to stay above 0, as Fit divides by it.
  widthByHeight = std::clamp(widthByHeight, 0.001f, 1000.0f);
  if (widthByHeight == aspect_) return *this;
  aspect_ = widthByHeight;
  if (ActiveAndEnabled()) Layout::Mark(node());
  return *this;
}

void AspectFitter::Fit(int axis) {
  Box& box = *node().Get<Box>();
  // Waits for the height step, when the widths have been arranged.
  if (mode_ == ByWidth && axis == 1) box.SetSize(1, box.width() / aspect_);
  if (mode_ == ByHeight) box.SetSize(0, box.height() * aspect_);
  if (mode_ != Inside && mode_ != Cover) return;
  Node* parent = node().parent();
  Box* outer = parent ? parent->Get<Box>() : nullptr;
  if (!outer) return;
  Vector2 room = outer->size(), size = room;
  // In a room of 200 by 100 with aspect 1, 100 * 1 is below 200: Inside takes the width 100 and
  // gives 100 by 100, while Cover takes the height 200 and gives 200 by 200.
  if ((room.y * aspect_ < room.x) == (mode_ == Inside)) {
    size.x = room.y * aspect_;
  } else {
    size.y = room.x / aspect_;
  }
  // The anchors span the parent, so only the difference in size is given. The position makes up
  // for the pivot and keeps the box centred: 100 wide in 200 with a pivot of 0 gives -100 * -0.5 =
  // 50, which leaves 50 on either side.
  box.SetShape({.anchorMin = {0, 0},
                .anchorMax = {1, 1},
                .pivot = box.pivot(),
                .position = (size - room) * (box.pivot() - Vector2{0.5f, 0.5f}),
                .sizeDelta = size - room});
}
