/*
 * Applies the lab's rules to whiteboards through static hooks that Start hands to QueltWhiteboard:
 * who may draw and clear, what lies under the ink, and which boards last. A hook gets a plain
 * board and looks up the LabWhiteboard that belongs to it with Of; a board without one is drawn on
 * and cleared freely and has no background. Start also gives LabState three functions that save
 * the strokes, put them back and tell whether they have changed.
 */
#include "app/lab/devices/LabWhiteboard.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/classroom/boards/WhiteboardNet.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/core/LabState.h"
#include "base/Numbers.h"
#include "base/data/Base64.h"
#include "engine/scene/Clock.h"

namespace Quelt::Interactables {

using Creator::QueltPlayers;
using Whiteboard::Ink;
using Whiteboard::QueltWhiteboard;
using Whiteboard::WhiteboardCodec;
using Whiteboard::WhiteboardHistory;
using Whiteboard::WhiteboardNet;
using Whiteboard::WhiteboardStroke;

namespace {

// A person who tries again and again hears it once.
bool Refuse(const char* why) {
  // One clock serves all reasons, so a second refusal within two seconds stays silent even if its
  // reason is another one. The result is false either way, which lets callers write "condition ||
  // Refuse(key)".
  constexpr double Quiet = 2;  // seconds
  static PerRun<double> next;
  if (Clock::RealTime() >= next) {
    next = Clock::RealTime() + Quiet;
    UI::PlayNotice::ShowKey(why, UI::ToastKind::Info, 3.5f);
  }
  return false;
}

// Thin lines from edge to edge, at shares of the board.
class Ruler {
 public:
  explicit Ruler(const QueltWhiteboard& board) : width_(board.WidthFor(0.0025f)) {}
  void Across(float at, Ink ink) { Draw({0, at}, {1, at}, ink); }
  void Up(float at, Ink ink) { Draw({at, 0}, {at, 1}, ink); }
  std::vector<Own<WhiteboardStroke>> lines;

 private:
  void Draw(Vector2 from, Vector2 to, Ink ink) {
    auto line = Make<WhiteboardStroke>();
    // The numbers run -1, -2, -3 and so on, so each line of one ruler has its own id and its own
    // group.
    line->Id = line->Group = -1 - static_cast<int32_t>(lines.size());
    line->Color = ink;
    line->Width = width_;
    line->Points = {WhiteboardStroke::Pack(from), WhiteboardStroke::Pack(to)};
    lines.push_back(std::move(line));
  }
  uint16_t width_;
};

}  // namespace

void LabWhiteboard::Start() {
  QueltWhiteboard::MayDraw = [](QueltWhiteboard& board) { return MayDraw(board); };
  QueltWhiteboard::MayClear = [](QueltWhiteboard& board, const RoomPlayer* by) { return MayClear(board, by); };
  QueltWhiteboard::Background = [](QueltWhiteboard& board) { return Background(board); };
  QueltWhiteboard::Lasts->Add([](const QueltWhiteboard& board) {
    const LabWhiteboard* own = Of(board);
    return own && own->IsKept();
  });
  QueltWhiteboard::Drawn->Listen(Action<QueltWhiteboard&>([](QueltWhiteboard& board) {
    LabWhiteboard* own = Of(board);
    if (!own) return;
    Drew.Get()(*own);
    (*LabEvents::Used)(*own->lab_);
  }));
  LabState::Keep("boards", {&Kept, &Restore, &Version});
}

// Of compares boards with board_, so a board counts as one without lab rules until this has run.
void LabWhiteboard::OnCreate() {
  lab_ = node().Get<LabObject>();
  board_ = node().Below<QueltWhiteboard>();
}

// Also none when the lab object is missing or gone, so callers may use lab_ without another check
// once they have a result.
LabWhiteboard* LabWhiteboard::Of(const QueltWhiteboard& board) {
  const auto found = std::ranges::find_if(Present(), [&](const LabWhiteboard* one) { return one->board_ == &board; });
  return found == Present().end() || !(*found)->lab_ ? nullptr : *found;
}

// ---- who may

bool LabWhiteboard::MayDraw(const QueltWhiteboard& board) {
  const LabWhiteboard* own = Of(board);
  // The owner comes before the lock: a locked board still takes their ink. For everybody else the
  // lock is checked first, so its notice wins over the general one.
  if (!own || LabEdit::Owner()) return true;
  if (own->lab_->Bool("locked")) return Refuse("lab.board.locked");
  return own->lab_->MayUse() || Refuse("lab.toast.notAllowed");
}

bool LabWhiteboard::MayClear(const QueltWhiteboard& board, const RoomPlayer* by) {
  const LabWhiteboard* own = Of(board);
  // With a player given, the answer is silent, as Refuse would show its notice on this device and
  // not to that player. Only "host" in the setting restricts anybody here.
  if (by) return !own || own->lab_->Text("clear") != "host" || QueltPlayers::ByScript(by, {"lab_board_clear"});
  // Without a player it is about whoever sits at this device, or about a script that ClearByScript
  // has announced through scripted_.
  if (!own || scripted_ || LabEdit::Owner() || QueltPlayers::HostsHere()) return true;
  return own->lab_->Text("clear") != "host" || Refuse("lab.board.hostClears");
}

void LabWhiteboard::ClearByScript(LabObject& lab) {
  const auto* own = lab.node().Get<LabWhiteboard>();
  if (!own || !own->board_) return;
  // The flag holds only while ClearForEveryone runs, and the destructor takes it back however the
  // function is left. If it stayed set, everybody on this device could clear boards meant for
  // hosts.
  struct Scripted {
    Scripted() { scripted_ = true; }
    ~Scripted() { scripted_ = false; }
  } now;
  own->board_->ClearForEveryone();
}

// ---- what lies under the ink

void LabWhiteboard::OnLab(LabObject& lab, const LabChange&) {
  // exchange returns the old text, while the right side is a reference that is read after the new
  // text is stored, so old and new are compared. Other changes of the lab object cause no redraw.
  if (std::exchange(background_, lab.Text("background")) != background_ && board_) board_->RedrawAll();
}

LabWhiteboard::Strokes LabWhiteboard::Background(const QueltWhiteboard& board) {
  constexpr int Rows = 12, Lines = 14;
  constexpr Ink Squares{196, 210, 226, 255}, Rule{170, 196, 226, 255}, Margin{232, 150, 150, 255};
  const LabWhiteboard* own = Of(board);
  const std::string_view wanted = own ? std::string_view(own->background_) : "";
  if (wanted.empty() || wanted == "blank") return {};
  Ruler ruler(board);
  // Every other word than "grid" gives ruled paper: 13 lines across, at 1/14 to 13/14 of the
  // height, and one margin.
  if (wanted != "grid") {
    for (int i = 1; i < Lines; ++i) ruler.Across(static_cast<float>(i) / Lines, Rule);
    ruler.Up(0.08f, Margin);
    return std::move(ruler.lines);
  }
  float across = 1, up = 1;
  board.Proportions(across, up);
  // The number of columns follows the shape of the board, so that the fields come out square: 1.8
  // by 1.2 gives 1.5 * 12 = 18 columns and thus 17 upright lines. A height near zero falls back to
  // 12 columns instead of dividing by it.
  const int columns = std::max(Numbers::RoundToInt(up > 1e-4f ? across / up * Rows : Rows), 2);
  for (int i = 1; i < Rows; ++i) ruler.Across(static_cast<float>(i) / Rows, Squares);
  for (int i = 1; i < columns; ++i) ruler.Up(static_cast<float>(i) / static_cast<float>(columns), Squares);
  return std::move(ruler.lines);
}

// ---- the next time

size_t LabWhiteboard::Version() {
  // A cheap number for comparing, made without encoding a stroke. Two posted strokes with last key
  // 5 give 2 * 7 + 5 = 19; one committed stroke with key 9 then makes it 19 * 31 + 7 + 9 = 605.
  size_t version = 0;
  for (const LabWhiteboard* own : Present()) {
    if (!own->IsKept()) continue;
    for (const auto* lines : {&own->board_->History().Posted(), &own->board_->History().Committed()}) {
      const int64_t last = lines->empty() ? 0 : lines->back().stroke->Key();
      version = version * 31 + lines->size() * 7 + static_cast<size_t>(last);
    }
  }
  return version;
}

// The strokes of each board, the oldest first. A cleared board stays empty.
Json LabWhiteboard::Kept() {
  Json all;
  for (const LabWhiteboard* own : Present()) {
    if (!own->IsKept()) continue;
    std::vector<std::string> strokes;
    size_t length = 0;
    const WhiteboardHistory& history = own->board_->History();
    // Goes backwards through the posted strokes and then the committed ones, with one length for
    // both. The reversal below therefore puts the committed strokes first and the newest posted
    // one last.
    for (const auto* lines : {&history.Posted(), &history.Committed()}) {
      for (auto line = lines->rbegin(); line != lines->rend() && length <= MostKept; ++line) {
        std::string stroke = Base64::Encode(WhiteboardCodec::EncodeStroke(*line->stroke));
        length += stroke.size();
        // A stroke that no longer fits still counts towards the length, which ends both loops: at
        // 299990 characters a stroke of 40 is left out, and no shorter, older one slips in behind
        // it.
        if (length <= MostKept) strokes.push_back(std::move(stroke));
      }
    }
    std::ranges::reverse(strokes);
    all[own->lab_->Id()] = std::move(strokes);
  }
  return all;
}

void LabWhiteboard::Restore(const Json& kept) {
  for (const LabWhiteboard* own : Present()) {
    // A board that already has ink is left alone, so restoring can't double or mix drawings.
    if (!own->IsKept() || !own->board_->History().IsEmpty()) continue;
    const auto found = kept.find(own->lab_->Id());
    if (found == kept.end() || !found->is_array()) continue;
    Strokes strokes;
    for (const Json& text : *found) {
      if (!text.is_string()) continue;
      const int32_t author = WhiteboardNet::LocalActor();
      const auto read = WhiteboardCodec::DecodeStroke(Base64::Decode(text.get_ref<const std::string&>()), author);
      if (!read) continue;
      // Each stroke gets a fresh id and is a group of its own, so it can't share a number with
      // strokes made in this session.
      read->Id = read->Group = WhiteboardNet::NextStrokeId();
      strokes.push_back(read);
    }
    if (!strokes.empty()) own->board_->Restore(strokes);
  }
}

}  // namespace Quelt::Interactables
