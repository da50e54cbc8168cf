/*
 * Fills one gallery page with four specimens: a list of steps to be put in order, a long list to
 * scroll, placeholders for waiting, and a list that can be emptied and filled. Filled is the
 * working part of both scrolling lists. It adds rows to the node its content points at, so content
 * has to be set before Add or Clear is called. In the last specimen the count, the empty message
 * and the buttons all work on that same node.
 */
#include "app/gallery/Pages.h"
#include "app/gallery/Specimens.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "app/interface/widgets/lists/QueltReorder.h"

namespace Quelt::UI::Pages {

using Factory = QueltUIFactory;

namespace {

constexpr std::string_view Steps[] = {"welcome", "safety", "practice", "quiz", "debrief"};

// A list whose rows can be added and taken away.
struct Filled final : Component {
  Ref<Node> content;
  int next = 1;
  // The number goes up after it is used, so the first row says 1, and so does the first one after
  // Clear.
  void Add() {
    Image& row = Factory::Panel(*content, "Row", ColorRole::SurfaceRaised, 10);
    Factory::Row(row, 0, {14, 14, 0, 0});
    Factory::Size(row, -1, 44);
    LocalizedText::Say(&Specimens::Literal(row, "", TextRole::Body), "gallery.participant", {std::to_string(next++)});
  }
  // Destroying the last child until none is left relies on DestroyNow taking the child out at
  // once; a destruction put off to later would keep this loop running for ever.
  void Clear() {
    next = 1;
    while (!content->children().empty()) DestroyNow(*content->children().back());
  }
};

// Returns the node inside the scroll view, not the view itself, because that is where rows have to
// be added.
Node& ListOf(Node& parent, std::string name, float height) {
  ScrollView& list = Factory::ScrollView(parent, std::move(name));
  Factory::Size(list, -1, height, 1);
  Factory::Column(*list.content(), 8, {0, 14, 0, 0});
  return list.content()->node();
}

}  // namespace

void Lists(Node& sheet) {
  Node& first = Specimens::Columns(sheet);
  Node& order = Specimens::Section(Specimens::Column(first), "reorder");
  Specimens::Caption(order, "reorder.about");
  Node& steps = Factory::Rect(order, "Steps");
  Factory::Column(steps, 8);
  for (std::string_view step : Steps) {
    Image& row = Factory::Panel(steps, std::string(step), ColorRole::SurfaceRaised, 10);
    Factory::Row(row, 12, {12, 14, 0, 0});
    Factory::Size(row, -1, 48);
    Factory::Text(row, "Label", TextRole::Body, Specimens::Key(step), "", Align::MiddleLeft);
    QueltReorder::On(&row.box(), "steps", {}, true);
  }

  Node& long_ = Specimens::Section(Specimens::Column(first), "scrolling");
  Specimens::Caption(long_, "scrolling.about");
  Node& people = ListOf(long_, "Long", 272);
  // Forty rows of 44 with gaps of 8 come to 2072, far more than the height of 272, so there is
  // something to scroll.
  Filled& crowd = people.Add<Filled>([&](Filled& made) { made.content = people; });
  for (int i = 0; i < 40; ++i) crowd.Add();

  Node& second = Specimens::Columns(sheet);
  Node& waiting = Specimens::Section(Specimens::Column(second), "waiting");
  Specimens::Caption(waiting, "waiting.about");
  Node& cards = Factory::Rect(waiting, "Waiting");
  Factory::Column(cards, 8);
  QueltSkeleton::Show(&cards, 3, QueltSkeleton::Shape::Row);

  Node& empty = Specimens::Section(Specimens::Column(second), "empty");
  Node& head = Specimens::Row(empty);
  Label& count = Factory::Text(head, "Count", TextRole::BodySmall, "", "", Align::MiddleLeft);
  Factory::Size(count, -1, -1, 1);
  // The frame gets no column of its own: list and message are both stretched over it and share the
  // same place.
  Node& frame = Factory::Rect(empty, "Frame");
  Factory::Size(frame, -1, 224);
  ScrollView& list = Factory::ScrollView(frame, "Empty list");
  Factory::Stretch(*list.node().Get<Box>());
  Factory::Column(*list.content(), 8, {0, 14, 0, 0});
  Node& message = Factory::Rect(frame, "Message");
  Factory::Stretch(*message.Get<Box>());
  Factory::Column(message, 8, {24, 24, 0, 0}, Align::MiddleCenter).SetExpand(false, false);
  QueltIconSprites::Make(message, "Icon", "groups", 48, QueltThemes::Current()->palette.textMuted);
  Factory::Text(message, "Words", TextRole::Body, "gallery.empty.message", "", Align::MiddleCenter);
  frame.Add<QueltEmptyState>([&](QueltEmptyState& state) {
    state.content = list.content()->node();
    state.message = message;
    state.grace = 0;
  });
  count.node().Add<QueltCountLabel>([&](QueltCountLabel& label) { label.content = list.content()->node(); });
  Filled& filled = frame.Add<Filled>([&](Filled& made) { made.content = list.content()->node(); });
  Specimens::Try(head, "clear", {&filled, &Filled::Clear}, ButtonVariant::Ghost);
  // The cooldown of the press lock goes to zero so that rows can be added by quick presses. The
  // result of Get is used unasked, so the button must have a QueltPressLock.
  Specimens::Try(head, "add", {&filled, &Filled::Add}).node().Get<QueltPressLock>()->cooldown = 0;
}

}  // namespace Quelt::UI::Pages
