/*
 * Shows the quiz as a board of cards joined by curves, and turns clicks and drags on it into
 * selections and edits of the document. Edits, selection and language changes only set stale_;
 * late in the frame Work then calls Follow, which brings cards, chips and curves in line with the
 * quiz. A drag moves the box alone until Drop saves its place. Chips run parallel to quiz.links,
 * so a link is known by its index throughout. Boxes measure y upwards while the saved layout
 * measures it downwards, so the sign flips on the way in and out.
 */
#include "app/activity/quizzes/studio/QuizMap.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/studio/QuizFlow.h"
#include "app/activity/quizzes/studio/QuizStudio.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/MapCard.h"
#include "app/interface/panels/ToolButton.h"
#include "app/interface/screen/FingerReach.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/BarWord.h"
#include "base/Rects.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts, UI::QueltTooltipTarget, UI::ToastKind;

namespace {

// PortDown has to equal PillDown in the flow's grid, or the line from the start to the first card
// would slope.
constexpr float PortDown = 21, GrabSize = 44;
constexpr Color ListOrder{0.33f, 0.41f, 0.49f, 0.8f};

// A card or an end: chosen by a click, opened by a second one, moved by dragging.
class QuizMapNode final : public Component,
                          public ClickHandler,
                          public SubmitHandler,
                          public DragReadyHandler,
                          public DragHandler,
                          public DragEndHandler,
                          public DragCancelHandler {
 public:
  Ref<QuizMap> map;
  std::string id;
  void OnPointerClick(PointerEvent& event) override {
    // The click that ends a drag must not select the card as well.
    if (!map || event.dragging) return;
    QuizStudio& studio = map->studio();
    // The two ends are no items of the quiz, so a second click on them just selects them again.
    if (event.clicks > 1 && studio.quiz().Item(id)) return studio.ShowInList(id);
    studio.Select(id);
  }
  void OnSubmit() override {
    if (map) map->studio().Select(id);
  }
  void OnDragReady(PointerEvent&) override {}
  void OnDrag(PointerEvent& event) override {
    // The map gets the pointer's last and present position, so the card moves by the same step and
    // keeps its place under the pointer.
    if (map) map->Drag(id, event.position - event.delta, event.position);
  }
  void OnDragEnd(PointerEvent&) override {
    if (map) map->Drop(id);
  }
  void OnDragCancel(PointerEvent&) override {
    if (map) map->Abandon();
  }
};

// Where new links are pulled out.
class QuizMapPort final : public Component,
                          public DragReadyHandler,
                          public DragHandler,
                          public DragEndHandler,
                          public DragCancelHandler {
 public:
  Ref<QuizMap> map;
  std::string id;
  Ref<Node> dot;
  void OnDragReady(PointerEvent&) override {}
  void OnDrag(PointerEvent& event) override {
    UI::FingerReach::ShowHeld(*dot, true);
    if (map) map->Pull(id, event.position);
  }
  void OnDragEnd(PointerEvent& event) override {
    UI::FingerReach::ShowHeld(*dot, false);
    if (map) map->Let(id, event.position);
  }
  void OnDragCancel(PointerEvent&) override {
    // A cancelled pull gets no end event here, so the held look has to be taken off in this
    // handler too.
    UI::FingerReach::ShowHeld(*dot, false);
    if (map) map->Abandon();
  }
};

// Gives the map its turn late in each frame and clears the selection when the bare board is
// clicked.
class QuizMapGround final : public Component, public ClickHandler {
 public:
  Ref<QuizMap> map;
  void OnLateFrame() override {
    if (map) map->Work();
  }
  void OnPointerClick(PointerEvent& event) override {
    if (map && !event.dragging) map->studio().Select({});
  }
};

// On the board, with its ports.
Rect AreaOf(const Box& card) {
  // The result has its bottom edge as y. Cards hang from their top edge, while the ends are placed
  // by their middle, so half a height is added to find an end's top. A card at (150, -60) that is
  // 100 high gives y = -160. The sides are widened by what the dots and ports stick out.
  constexpr float In = 10;
  const float port = UI::FingerReach::BesideCard() + UI::FingerReach::Dot() / 2 + 1;
  const Vector2 at = card.anchoredPosition();
  const float up = card.pivot().y < 1 ? card.height() / 2 : 0;
  return {at.x - In, at.y + up - card.height(), card.width() + In + port, card.height()};
}

// Tags are off so that markup typed into a question shows as plain text. The label is no pointer
// target, so clicks and drags on the words reach the card.
Label& Line(Node& card, std::string_view words, TextRole role, ColorRole tone, int lines) {
  Label& label = CreatorUI::Words(card, words, role, tone);
  label.SetTags(false).SetWrap(lines > 1).SetMaxLines(lines).SetOverflow(Overflow::Ellipsis);
  label.pointerTarget = false;
  return label;
}

}  // namespace

QuizMap::QuizMap(QuizStudio& studio) : studio_(studio) {
  ZoomBoard& board = ZoomBoard::Build(studio.window().stage(), "Map");
  board_ = board;
  board.minZoom = 0.35f;
  board.maxZoom = 1.6f;
  board.bounds = [this] {
    ::Bounds all;
    for (const auto& [id, card] : cards_) {
      // Follow enters a card in cards_ before its box is built, so an entry can be without one.
      if (!card.box) continue;
      const Rect area = AreaOf(*card.box);
      all.Add(Vector3{area.x, area.y, 0});
      all.Add(Vector3{area.right(), area.top(), 0});
    }
    return all.Empty() ? Rect{} : Rect{all.min.x, all.min.y, all.size().x, all.size().y};
  };
  board.cards = [this] { return Cards(); };
  board.foot = 44;  // the hint
  // The zoom buttons don't move with the board, so each change of view alters which part of it
  // they cover, and the chips have to be placed again.
  board.changed.Listen(this, &QuizMap::DrawLinks);
  board.node().Add<QuizMapGround>([this](QuizMapGround& ground) { ground.map = this; });
  // Later siblings are drawn on top: the curves come first to lie under the cards, and the chips
  // come last to lie over them.
  Box& links = Factory::Rect(*board.content, "Links");
  links.SetAnchors({0, 1}).SetPivot({0, 1}).SetSize({1, 1}).SetAnchoredPosition({});
  curves_ = links.node().Add<QueltCurves>();
  // The ends are kept in cards_ under reserved ids, so dragging, hit tests and links treat them
  // like any card. Places always lists both ids, so Follow never removes them.
  const auto addEnd = [&](const char* id, const char* name, const char* key, MapCard::Side dotAt) {
    Box& pill = MapCard::BuildEnd(*board.content, name, key, dotAt);
    MapCard::AddDot(pill.node(), dotAt, pill.height() / 2);
    cards_[id].box = AddTo(pill, id);
  };
  addEnd(QuizFlow::Start, "Node_start", "quiz.map.start", MapCard::Side::Right);
  addEnd(QuizLink::End, "Node_end", "quiz.map.end", MapCard::Side::Left);
  Box& chips = Factory::Rect(*board.content, "Chips");
  chips.SetAnchors({0, 1}).SetPivot({0, 1}).SetSize({0, 0}).SetAnchoredPosition({});
  chipLayer_ = chips;

  const auto tidy = [this] {
    // With no saved places left, the cards fall back to the grid. The fit has to wait for Work,
    // because the boxes still stand at their old places here.
    studio_->document().Do([](QuizDef& quiz) { quiz.layout.clear(); });
    fits_ = true;
    QueltToasts::ShowKey("quiz.map.tidied", ToastKind::Success);
  };
  QueltButton& tidies = ToolButton(*board.node().Child("Zoom"), "Tidy", "grid_view", "quiz.map.tidy.tip", {this, tidy});
  if (UI::QueltPhoneSize::IsTablet()) {  // no finger rests there to read what it does
    constexpr float High = 55;           // as those above it
    UI::BarWord::AddToTop(tidies, "quiz.map.tidy.word");
    UI::QueltUIFactory::Size(tidies, -1, High);
  }
  Image& plate = Factory::Panel(board.node(), "Hint", ColorRole::SurfaceSunken, 8);  // else dots run through the words
  plate.pointerTarget = false;
  CreatorUI::Loose(plate);
  plate.box().SetAnchors({0, 0}).SetPivot({0, 0}).SetAnchoredPosition({12, 12});
  Factory::Row(plate, 0, {8, 8, 3, 3});
  plate.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  hint_ = CreatorUI::Hint(plate.node(), "quiz.map.hint");
  hint_->SetWrap(false).pointerTarget = false;

  // However many of these arrive in one frame, they cost a single rebuild.
  const auto stale = [this] { stale_ = true; };
  studio.Looked.Listen(this, stale);
  QueltLoc::Changed().Listen(this, stale);
  studio.document().Edited.Listen(this, [this](const std::string&) { stale_ = true; });
}

void QuizMap::Show(bool on) {
  board_->node().SetActive(on);
  // Whatever changed while the map was hidden is taken up on the next turn.
  if (on) stale_ = true;
}

void QuizMap::Fit() {
  // Card heights come from their content, so the layout must be settled before the board reads its
  // bounds.
  Layout::Update();
  board_->Fit(ZoomBoard::Readable);
}

void QuizMap::Work() {
  // The flag has to be cleared before Follow, because DrawLinks returns at once while it is set. A
  // change that arrives during Follow sets it again and is handled in the next frame.
  if (!std::exchange(stale_, false)) return;
  Follow();
  const bool fits = std::exchange(fits_, false);
  if (fits) Fit();
  // The view moves just for a new selection or after tidying. Editing the text of the chosen card
  // leaves the board where the user put it.
  if (fits || chosen_ != studio_->selected()) board_->ShowChosen();
  chosen_ = studio_->selected();
}

// ---- what lies on it

Box& QuizMap::AddTo(Box& card, const std::string& id) {
  card.node().Add<QuizMapNode>([&](QuizMapNode& node) {
    node.map = this;
    node.id = id;
  });
  return card;
}

Box& QuizMap::MakeCard(const std::string& id, bool question) {
  Image& plate = MapCard::Build(*board_->content, id);
  // The width is fixed, but 100 holds only until the fitter has measured the content.
  plate.box().SetSize({QuizFlow::CardWidth, 100});
  Factory::Column(plate, 6, {12, 14, 10, 12});
  plate.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  MapCard::AddDot(plate.node(), MapCard::Side::Left, PortDown);
  // Links are pulled from questions alone. A pool gets a plain dot at the same height, where the
  // list-order line leaves it.
  if (question) {
    Box& grab = Factory::Rect(plate, "Port");
    CreatorUI::Loose(grab);
    // The grab area is centred on the dot at the right edge, so half of it reaches out beyond the
    // card.
    grab.SetAnchors({1, 1}).SetPivot({0.5f, 0.5f}).SetSize({GrabSize, GrabSize}).SetAnchoredPosition({0, -PortDown});
    QueltTooltipTarget::Explain(&grab, "quiz.map.port.tip");
    grab.node().Add<QuizMapPort>([&](QuizMapPort& port) {
      port.map = this;
      port.id = id;
      port.dot = MapCard::AddPulled(grab).node();
    });
  } else {
    MapCard::AddDot(plate.node(), MapCard::Side::Right, PortDown);
  }
  // Fill finds this child by its name and empties it alone, so dots and port outlive a refresh,
  // even while a link is being pulled from the port.
  CreatorUI::Column(plate, "Content", 6);
  return AddTo(plate.box(), id);
}

// Collects everything a card displays into one value that Follow compares with the last one.
// Anything new that a card is to show must go into Look, or a change to it won't refresh the card.
QuizMap::Look QuizMap::LookOf(const QuizItem& item, int number) const {
  const QuizDef& quiz = studio_->quiz();
  Look look{.selected = studio_->selected() == item.id, .question = !item.IsPool()};
  if (item.IsPool()) {
    constexpr int Most = 4;
    look.icon = "shuffle";
    look.head = QueltLoc::Get("quiz.map.pool");
    look.words = QueltLoc::Get("quiz.pool.row", {item.draw, item.pool.size()});
    for (const std::string& id : item.pool) {
      const QuizItem* member = quiz.Item(id);
      if (member && std::ssize(look.lines) < Most)
        look.lines.push_back("-  " + QuizFlow::Words(*member, studio_->language()));
    }
    // A pool of six lists four members and counts two more.
    if (std::ssize(item.pool) > Most) look.points = QueltLoc::Get("quiz.map.more", {item.pool.size() - Most});
    return look;
  }
  const IQuestionType* type = QuestionTypes::Get(item.type);
  look.icon = type ? type->Icon() : "help";
  look.head = QueltLoc::Get("quiz.map.question", {number}) + " · " + QueltLoc::Get("quiz.type." + item.type);
  look.words = QuizFlow::Words(item, studio_->language());
  if (quiz.IsGraded() && type && type->Graded()) {
    const std::string points = UI::QueltNumbers::Say(static_cast<double>(item.points), "0.#");
    // The rounded number picks the grammatical form while the words carry the exact one: 2.4
    // points take the form for 2.
    look.points = QueltLoc::Plural("quiz.map.points", Numbers::RoundToInt(item.points), {points});
  }
  return look;
}

void QuizMap::Fill(Box& card, const Look& look) {
  MapCard::ShowChosen(card.node(), look.selected);
  Node& content = *card.node().Child("Content");
  CreatorUI::Clear(content);
  Box& top = CreatorUI::Row(content, "Top", 6, -1, Align::UpperLeft);
  Factory::Size(top).SetMinHeight(22);
  MapCard::AddSign(top, look.icon, CreatorUI::C(ColorRole::Accent), 24);
  Factory::FillWidth(Line(top, look.head, TextRole::BodySmall, ColorRole::TextSecondary, 2));
  Line(content, look.words, look.question ? TextRole::BodySmall : TextRole::BodyStrong, ColorRole::TextPrimary,
       look.question ? 3 : 2);
  for (const std::string& line : look.lines) Line(content, line, TextRole::Caption, ColorRole::TextSecondary, 2);
  if (!look.points.empty()) Line(content, look.points, TextRole::Caption, ColorRole::TextMuted, 1);
}

// Reuses the cards it can: those without a place are destroyed, new ones built, and the rest
// refilled when their Look differs.
void QuizMap::Follow() {
  const QuizDef& quiz = studio_->quiz();
  const std::map<std::string, Vector2> places = QuizFlow::Places(quiz);
  // This also catches a question that was moved into a pool, since pool members have no place of
  // their own.
  std::erase_if(cards_, [&](const auto& one) {
    const bool gone = !places.contains(one.first);
    if (gone && one.second.box) DestroyNow(one.second.box->node());
    return gone;
  });
  int number = 0;
  for (const QuizItem* item : QuizFlow::Order(quiz)) {
    // Counts as QuizFlow::Number does, but in step with this loop, so the order isn't walked again
    // for each card.
    if (!item->IsPool()) ++number;
    Card& card = cards_[item->id];
    const Look look = LookOf(*item, number);
    if (card.box && card.look == look) continue;
    if (!card.box) {
      card.box = MakeCard(item->id, !item->IsPool());
      // A new card is added on top of its siblings, so the chip layer has to go back to the end or
      // the card would cover the chips.
      chipLayer_->node().SetIndex(static_cast<int>(board_->content->node().children().size()) - 1);
    }
    Fill(*card.box, look);
    card.look = look;
  }
  // Every id has a box by now: the ends from the constructor, the items from the loop above.
  // Setting all places also takes back a drag that was never saved.
  for (const auto& [id, place] : places) cards_[id].box->SetAnchoredPosition({place.x, -place.y});
  hint_->SetText(QueltLoc::Get(quiz.links.empty() ? "quiz.map.hint.empty" : "quiz.map.hint"));
  // The chips must come before the curves, because DrawLinks reads links by chip index and needs
  // the chips' sizes.
  ShowChips();
  DrawLinks();
}

// ---- links

Box* QuizMap::BoxOf(const std::string& id) const {
  // Null is an ordinary answer, for instance for a link whose target has been deleted.
  const auto card = cards_.find(id);
  return card == cards_.end() ? nullptr : card->second.box.Get();
}

// Tells the board which areas there are and which should be in view: the chosen card, the targets
// of its links and its follower in the list. With question 2 chosen and linked to 5, these are 2,
// 5 and 3.
ZoomBoard::Cards QuizMap::Cards() const {
  const QuizDef& quiz = studio_->quiz();
  ZoomBoard::Cards now;
  for (const auto& [id, card] : cards_) now.all.push_back(AreaOf(*card.box));
  const auto choose = [&](const std::string& id) {
    if (const Box* box = BoxOf(id)) now.chosen.push_back(AreaOf(*box));
  };
  std::string at = studio_->selected();
  if (const std::optional<size_t> link = studio_->Link()) {
    choose(quiz.links[*link].from.value_or(""));
    // For a chosen link the source is already in, and the rest goes on from its target.
    at = quiz.links[*link].to.value_or("");
  }
  // With nothing selected, or a target that has no card, what has been gathered so far is enough.
  if (!BoxOf(at)) return now;
  choose(at);
  for (const size_t link : QuizFlow::LinksFrom(quiz, at)) choose(quiz.links[link].to.value_or(""));
  const std::vector<const QuizItem*> order = QuizFlow::Order(quiz);
  const auto here = std::ranges::find_if(order, [&](const QuizItem* item) { return item->id == at; });
  if (here != order.end() && here + 1 != order.end()) choose((*(here + 1))->id);
  return now;
}

// The id must have a box. A card at (150, -60) sends its lines from (390, -81); an end is placed
// by its middle, so its own y is already the right height, -81 on the untouched grid.
Vector2 QuizMap::Out(const std::string& id) const {
  const Box& box = *BoxOf(id);
  return box.anchoredPosition() + Vector2{box.width(), box.pivot().y < 1 ? 0 : -PortDown};
}
Vector2 QuizMap::In(const std::string& id) const {
  const Box& box = *BoxOf(id);
  return box.anchoredPosition() + Vector2{0, box.pivot().y < 1 ? 0 : -PortDown};
}

void QuizMap::ShowChips() {
  constexpr float Tint = 0.22f, Widest = 190;
  const QuizDef& quiz = studio_->quiz();
  // Chips are matched to links by position, so the surplus goes from the back. After the first of
  // three links is deleted, the first chip takes over the words of the second link, and its click
  // still selects the right index.
  while (chips_.size() > quiz.links.size()) {
    DestroyNow(chips_.back().button->node());
    chips_.pop_back();
  }
  for (size_t i = 0; i < quiz.links.size(); ++i) {
    const QuizLink& link = quiz.links[i];
    const std::vector<size_t> all = QuizFlow::LinksFrom(quiz, link.from.value_or(""));
    std::string words = QuizFlow::Describe(quiz, link, studio_->language());
    // The number is the link's place among those of the same card, and is left out when there is
    // just one.
    if (all.size() > 1) words = std::to_string(std::ranges::find(all, i) - all.begin() + 1) + ".  " + words;
    if (i == chips_.size()) {
      QueltButton& button = CreatorUI::Button(*chipLayer_, "", ButtonVariant::Secondary, "",
                                              {this, [this, i] { studio_->Select(QuizStudio::LinkWord(i)); }},
                                              ControlSize::Small, "quiz.map.link.tip");
      button.node().name = "Link_" + std::to_string(i);
      CreatorUI::Loose(button);
      button.node().Need<Box>().SetAnchors({0, 1}).SetPivot({0.5f, 0.5f});
      button.node().Need<ContentFitter>().SetWidth(ContentFitter::Preferred);
      button.label->SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
      chips_.push_back({.button = button});
    }
    Chip& chip = chips_[i];
    const Color colour = QuizFlow::ColourOf(link.when);
    const bool chosen = studio_->selected() == QuizStudio::LinkWord(i);
    // Measuring and painting are skipped for chips that would look the same, since this runs on
    // every Follow.
    if (chip.words == words && chip.colour == colour && chip.button->selected() == chosen) continue;
    chip.button->SetSelected(chosen);
    chip.words = words;
    chip.colour = colour;
    chip.button->label->SetText(words);
    // The chip is as wide as its words up to 190; longer ones end in an ellipsis.
    Factory::Size(*chip.button->label, std::min(chip.button->label->Wants(0).preferred + 2, Widest), -1, 0);
    chip.button->label->SetColor(chosen ? UI::QueltTheme::InkOn(colour) : colour);
    // A chosen chip takes the full colour, others a tint of 22 percent on the surface colour. Both
    // need to stand out from the curves below, and the tint is made opaque so that none shows
    // through it.
    QuestionTypes::Paint(*chip.button,
                         chosen ? colour : Lerp(CreatorUI::C(ColorRole::Surface), colour, Tint).WithAlpha(1));
  }
}

// On the board, with what fingers need beside them. Signs keep clear of them, along their line.
Rect QuizMap::AreaOfButtons() const {
  const Box& buttons = *board_->node().Child("Zoom")->Get<Box>();
  // The gap is a fixed length on the screen, so in board units it grows as the board shrinks: at
  // zoom 0.5 it is twice as many.
  const float beside = UI::QueltFingerSize::Millimetres(buttons.node(), 3) / board_->zoom();
  const auto corners = buttons.Corners();
  const Vector2 from = board_->PlaceOf(corners[0]) - Vector2{beside, beside},
                to = board_->PlaceOf(corners[2]) + Vector2{beside, beside};
  return {from.x, from.y, to.x - from.x, to.y - from.y};
}

// The thin line is the order in the list, which is followed where no link holds.
void QuizMap::DrawLinks() {
  // Until Follow has run, there can be more chips than links, and new items have no box yet, so
  // the lookups below would fail.
  if (stale_) return;  // the cards are those of an earlier text; they follow in this frame
  constexpr float NearBy = 300, Level = 40, FirstLane = 128, LaneStep = 28;
  Layout::Update();
  const QuizDef& quiz = studio_->quiz();
  std::vector<QueltCurves::Curve> curves;
  const auto curve = [&](Vector2 from, Vector2 to, Color colour, float width) {
    const float ahead = to.x - from.x;
    // Only a near and nearly level target gets a direct line. On the grid the next card is 60 away
    // and qualifies; the one after it is 360 away and is reached by going around, as is a card in
    // the next row.
    const bool direct = ahead > 0 && ahead < NearBy && std::abs(to.y - from.y) < Level;
    return QueltCurves::Curve{
        .from = from, .to = to, .colour = colour, .width = width, .arrow = true, .around = !direct};
  };
  // The chain runs from the start through each item to the end, pools included; an empty quiz gets
  // one line from start to end.
  std::string before = QuizFlow::Start;
  for (const QuizItem* item : QuizFlow::Order(quiz)) {
    curves.push_back(curve(Out(before), In(item->id), ListOrder, 1.5f));
    before = item->id;
  }
  curves.push_back(curve(Out(before), In(QuizLink::End), ListOrder, 1.5f));

  std::vector<Rect> taken;
  const Rect buttons = AreaOfButtons();
  for (size_t i = 0; i < chips_.size(); ++i) {
    const QuizLink& link = quiz.links[i];
    const std::string from = link.from.value_or(""), to = link.to.value_or("");
    // A link that can't be drawn keeps its chip, merely inactive, so that the indexes still match
    // quiz.links.
    const bool shown = BoxOf(from) && BoxOf(to) && quiz.Item(from) && to != QuizFlow::Start;
    Box& chip = chips_[i].button->node().Need<Box>();
    chip.node().SetActive(shown);
    if (!shown) continue;
    const std::vector<size_t> all = QuizFlow::LinksFrom(quiz, from);
    // Links of one card run in separate lanes with drops of 128, 156 and 184. From the third on
    // they share the last lane.
    const auto lane = static_cast<float>(std::min<ptrdiff_t>(std::ranges::find(all, i) - all.begin(), 2));
    // Choosing a card thickens the links that leave it and those that arrive.
    const bool chosen = studio_->selected() == from || studio_->selected() == to || studio_->Link() == i;
    QueltCurves::Curve way = curve(Out(from), In(to), QuizFlow::ColourOf(link.when), chosen ? 3.5f : 2.5f);
    way.drop = FirstLane + LaneStep * lane;
    curves.push_back(way);
    // Signs that would lie on each other stand side by side.
    const Vector2 size{chip.width() + 10, chip.height() + 4};
    Vector2 middle = QueltCurves::Middle(way);
    // Where there is no room between the two cards, it stands above them.
    if (!way.around && size.x > way.to.x - way.from.x) middle.y += PortDown + size.y / 2;
    Rect area{middle.x - size.x / 2, middle.y - size.y / 2, size.x, size.y};
    // Earlier links keep their places and later ones give way to the right in steps of 30. After
    // twelve steps, 360 in all, an overlap is accepted so that the chip stays near its line.
    for (int tries = 0;
         tries < 12 && std::ranges::any_of(taken, [&](const Rect& one) { return Overlap(one, area); }); ++tries)
      area.x += 30;
    if (way.around && Overlap(buttons, area)) {
      const float beside = buttons.x - area.width;
      // The chip moves to the left of the buttons unless that would take it past the leftmost end
      // of its line, where it would no longer seem to belong to it.
      if (beside > std::min(way.from.x, way.to.x)) area.x = beside;
    }
    taken.push_back(area);
    chip.SetAnchoredPosition(area.center());
  }
  // A link being pulled isn't in the quiz yet, so it is kept apart and added on each redraw.
  if (pulled_) curves.push_back(*pulled_);
  curves_->SetAll(std::move(curves));
}

// ---- with the pointer

std::string QuizMap::At(Vector2 place) const {
  for (const auto& [id, card] : cards_) {
    const Rect area = AreaOf(*card.box);
    // The left side, where links arrive, reaches 12 further than AreaOf does, so a link let go
    // just short of a card still counts.
    if (Rect{area.x - 12, area.y, area.width + 12, area.height}.Contains(place)) return id;
  }
  return {};
}

// Both positions are turned into board units before they are subtracted, so the card keeps up with
// the pointer at any zoom. If either can't be converted, this step is left out.
void QuizMap::Drag(const std::string& id, Vector2 from, Vector2 to) {
  const auto before = board_->PlaceAt(from), now = board_->PlaceAt(to);
  Box* box = BoxOf(id);
  if (!box || !before || !now) return;
  box->SetAnchoredPosition(box->anchoredPosition() + *now - *before);
  DrawLinks();
}

void QuizMap::Drop(const std::string& id) {
  const Box* box = BoxOf(id);
  if (!box) return;
  const Vector2 at = box->anchoredPosition();
  const auto whole = [](float value) { return static_cast<float>(Numbers::RoundToInt(value)); };
  // A whole drag makes one edit. The place is saved in whole numbers with y downwards, as Places
  // reads it: a box at (150.4, -270.2) is stored as {150, 270}.
  studio_->document().Do([&](QuizDef& quiz) { quiz.layout[id] = {whole(at.x), whole(-at.y)}; });
}

void QuizMap::Pull(const std::string& from, Vector2 pixel) {
  const auto to = board_->PlaceAt(pixel);
  // If the pointer has no place on the board, the line stays where it last pointed.
  if (to && BoxOf(from)) {
    pulled_ = QueltCurves::Curve{
        .from = Out(from), .to = *to, .colour = CreatorUI::C(ColorRole::Accent), .width = 2.5f, .arrow = true};
  }
  DrawLinks();
}

void QuizMap::Let(const std::string& from, Vector2 pixel) {
  // The pulled line goes first, so it disappears whether or not a link comes of it.
  pulled_.reset();
  DrawLinks();
  const auto place = board_->PlaceAt(pixel);
  if (place) Link(from, At(*place));
}

void QuizMap::Abandon() {
  pulled_.reset();
  // For a dragged card this makes the next Follow put it back at its saved place; for a pull it
  // redraws the curves without the line.
  stale_ = true;
}

void QuizMap::Link(const std::string& from, const std::string& to) {
  const QuizItem *source = studio_->quiz().Item(from), *target = studio_->quiz().Item(to);
  // Letting go over empty board, the start or the card itself is quietly ignored. An empty id from
  // At ends here, being neither an item nor the end.
  if (!source || to == from || (!target && to != QuizLink::End)) return;
  if (target && target->IsPool()) return QueltToasts::ShowKey("quiz.map.poolNoLink");
  studio_->document().Do([&](QuizDef& quiz) {
    // The source is looked up again in the quiz that the edit receives, as the pointer above came
    // from the studio's own view of it.
    quiz.links.push_back(
        {.from = from, .to = to, .when = QuizFlow::Usual(quiz, *quiz.Item(from), studio_->language())});
  });
  // The new link was added at the back, so the last index is the one to select.
  studio_->Select(QuizStudio::LinkWord(studio_->quiz().links.size() - 1));
}

}  // namespace Quelt::Creator
