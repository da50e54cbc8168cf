/*
 * Lays out a protocol as pages of ticked lines on a world canvas, and shows one page at a time.
 * Write and Say throw away the old pages and lines, fill new ones from the top down and show the
 * first. `used_` is the height taken on the last page, and `lines_` maps step and part to page and
 * tick, which Turn, Tick and Ticked look up. A warning stands apart from the pages and is cleared
 * by the frame loop.
 */
#include "app/worlds/practical/ProtocolBoard.h"

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// In canvas units, which Build scales to millimetres. Foot is the strip at the bottom kept for the
// warning and the page number, so pages end at 860 - 165 = 695.
constexpr float Edge = 60, Top = 54, Foot = 165, BoxSize = 32, Letters = 34, Heading = 40, RowGap = 14, OnPhones = 1.6f;
constexpr Color Ink{0.2f, 0.22f, 0.26f, 1}, Teal{0.17f, 0.48f, 0.43f, 1}, Terra{0.76f, 0.3f, 0.18f, 1},
    Grey{0.4f, 0.42f, 0.43f, 1};

// The board is paper: its colours stay when the interface goes dark.
Label& MakeWords(Node& parent, std::string_view words, float size, const Color& color) {
  Label& label = Factory::Text(parent, "Words", TextRole::Body, "", words);
  auto* themed = label.node().Get<QueltThemedText>();
  // Both settings go before the colour and size below, so that the theme leaves them as given
  // here.
  themed->keepAuthoredSize = true;
  themed->manageColor = false;
  label.SetColor(color);
  label.SetSize(size).SetWrap(true);
  label.pointerTarget = false;
  return label;
}

// Measures from the upper left corner with y downwards, hence the minus sign.
void Put(Box& box, Vector2 corner, Vector2 size) {
  box.SetAnchors({0, 1}).SetPivot({0, 1}).SetSize(size).SetAnchoredPosition({corner.x, -corner.y});
}

}  // namespace

ProtocolBoard& ProtocolBoard::Build(Node& parent, std::string name) {
  Node& plate = parent.AddChild(std::move(name));
  plate.Add<Canvas>([](Canvas& canvas) { canvas.SetKind(Canvas::Kind::World); });
  plate.Need<Box>().SetSize(Size);
  plate.SetLocalScale(One * 0.001f);
  auto& paper = Factory::Rect(plate, "Paper").node().Add<Image>();
  paper.SetColor({0.96f, 0.95f, 0.92f, 1});
  paper.pointerTarget = false;
  Factory::Stretch(paper.box());
  auto& board = plate.Add<ProtocolBoard>();
  board.warning_ = Ref<Label>(MakeWords(plate, "", Letters, Terra));
  board.warning_->SetBold(true);
  // Leaves 120 units at the right for the page number: 1180 - 120 - 120 = 940 wide.
  Put(board.warning_->box(), {Edge, Size.y - Foot}, {Size.x - 2 * Edge - 120, Foot - 20});
  board.number_ = Ref<Label>(MakeWords(plate, "", Letters, Grey));
  board.number_->SetAlign(AlignX::Right, AlignY::Top);
  Put(board.number_->box(), {Size.x - Edge - 120, Size.y - Foot}, {120, 40});
  return board;
}

// Starts the height anew, so whatever is added next must go on this page.
Node& ProtocolBoard::AddPage() {
  Box& page = Factory::Rect(node(), "Page" + std::to_string(pages_.size() + 1));
  Factory::Stretch(page);
  pages_.emplace_back(page.node());
  used_ = Top;
  return page.node();
}

Label& ProtocolBoard::Add(Node& page, std::string_view words, float left, float size, const Color& color, bool bold) {
  Label& line = MakeWords(page, words, size, color);
  line.SetBold(bold);
  const float width = Size.x - Edge - left;
  // Places the line at `used_` but doesn't move that on. The caller does so once the line is known
  // to fit, and can still remove it.
  Put(line.box(), {left, used_}, {width, line.Preferred(width).y});
  return line;
}

// On a phone, the page of the step at hand has all of the board for its few lines: nobody can come closer to read.
void ProtocolBoard::Write(const ProtocolFile& protocol) {
  const float growth = QueltPhoneSize::IsPhone() ? OnPhones : 1, letters = growth * Letters, heading = growth * Heading,
              boxSize = growth * BoxSize, left = Edge + boxSize + 20;
  // The list is emptied first, so that the new pages are counted and named from 1 again.
  for (const Ref<Node>& page : std::exchange(pages_, {})) Destroy(*page);
  lines_.clear();
  Node* page = &AddPage();
  // A heading goes to the next page together with the first line below it.
  const auto fits = [&](const Label& line, float more) { return used_ + line.box().height() + more <= Size.y - Foot; };
  for (const auto& [step, parts] : protocol.steps) {
    const std::string words = QueltLoc::Get("practical.step", {step, protocol.headings.at(step)});
    // Room for a first line below the heading: 34 * 2.5 = 85 units.
    const float oneLine = letters * 2.5f;
    Label* title = &Add(*page, words, Edge, heading, Teal, true);
    // On a phone each step opens a new page, unless the current one is still empty.
    if ((growth > 1 && used_ > Top) || !fits(*title, oneLine)) {
      DestroyNow(title->node());
      page = &AddPage();
      title = &Add(*page, words, Edge, heading, Teal, true);
    }
    used_ += title->box().height() + RowGap;
    for (const auto& [part, etape] : parts) {
      if (!etape.visible) continue;
      Label* line = &Add(*page, etape.text, left, letters, Ink, false);
      if (!fits(*line, 0)) {
        // The height is known only once the line exists, so one that doesn't fit is removed and
        // made again on the next page.
        DestroyNow(line->node());
        page = &AddPage();
        line = &Add(*page, etape.text, left, letters, Ink, false);
      }
      // Made after the line has found its page, so that both stand on the same one.
      Image& box = Factory::Outline(*page, "Checkbox" + std::to_string(step) + "-" + std::to_string(part),
                                    ColorRole::Accent, 7, 3);
      Put(box.box(), {Edge, used_ + 4}, {boxSize, boxSize});
      Image& tick = QueltIconSprites::Make(box, "Tick", "check", boxSize, Teal);
      tick.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
      tick.node().SetActive(false);
      lines_[{step, part}] = {static_cast<int>(pages_.size()) - 1, Ref<Image>(box), Ref<Node>(tick.node())};
      // A line lower than its box still takes the height of the box, so that boxes don't overlap.
      used_ += std::max(line->box().height(), boxSize) + RowGap;
    }
    used_ += RowGap;
  }
  Show(0);
}

void ProtocolBoard::Say(std::string_view words) {
  for (const Ref<Node>& page : std::exchange(pages_, {})) Destroy(*page);
  lines_.clear();
  constexpr float Large = 54;  // a few words needn't be small on a large board
  Node& page = AddPage();
  Label* line = &Add(page, words, Edge, Large, Ink, false);
  // Falls back from 54 to 40 when the text is higher than the 641 units between top and foot.
  if (line->box().height() > Size.y - Foot - Top) {
    DestroyNow(line->node());
    line = &Add(page, words, Edge, Heading, Ink, false);
  }
  // In the middle: on a small screen the tools of the room lie over the top of the board.
  const float high = line->box().height(), top = std::min((Size.y - high) / 2, Size.y - Foot - high);
  line->box().SetAnchoredPosition({Edge, -std::max(top, Top)});
  Show(0);
}

void ProtocolBoard::Show(int page) {
  page_ = page;
  for (int i = 0; i < pages(); ++i) pages_[static_cast<size_t>(i)]->SetActive(i == page);
  number_->SetText(pages() > 1 ? std::to_string(page + 1) + " / " + std::to_string(pages()) : "");
}

void ProtocolBoard::TurnPage(int by) {
  // Adding the count keeps a step back from going negative: from page 0 of 3, -1 gives 2. `by`
  // must not go back further than one whole round.
  if (pages() > 0) Show((page_ + by + pages()) % pages());
}

void ProtocolBoard::Turn(int step, int part) {
  // A part that isn't on the board leads to the next line that is; after the last line the page
  // stays.
  const auto next = lines_.lower_bound({step, part});
  if (next != lines_.end()) Show(next->second.page);
}

void ProtocolBoard::Tick(int step, int part) {
  const auto line = lines_.find({step, part});
  if (line != lines_.end()) line->second.tick->SetActive(true);
}

bool ProtocolBoard::Ticked(int step, int part) const {
  const auto line = lines_.find({step, part});
  // The visible tick is itself the record, so new pages start with nothing ticked.
  return line != lines_.end() && line->second.tick->active();
}

void ProtocolBoard::Warn(const std::string& words) {
  warning_->SetText(QueltLoc::Get("practical.warning", {words}));
  // A second warning replaces the first and gets the full 15 seconds again.
  warnedUntil_ = Clock::Time() + WarningSeconds;
  // Needed because EndWarning puts the component to rest, and without frames the text would never
  // go.
  Wake();
}

void ProtocolBoard::OnFrame() {
  if (Clock::Time() >= warnedUntil_) EndWarning();
}

void ProtocolBoard::EndWarning() {
  warning_->SetText("");
  Rest();
}
