#include "app/classroom/boards/DeletedBoards.h"

#include "app/classroom/boards/WhiteboardNet.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Whiteboard {

namespace {

using Strokes = std::vector<Own<WhiteboardStroke>>;
PerRun<std::map<std::string, std::vector<Strokes>>> kept;  // by element: those of each board on it

// From now on they are strokes of who brings them back, and what was undone together still is.
Strokes AsOnesOwn(const Strokes& strokes) {
  Strokes own;
  std::map<int64_t, int32_t> groups;
  for (const Own<WhiteboardStroke>& stroke : strokes) {
    Own<WhiteboardStroke> copy = stroke->Continue(WhiteboardNet::NextStrokeId());
    copy->Points = stroke->Points;
    copy->Author = WhiteboardNet::LocalActor();
    copy->Group = groups.emplace(WhiteboardStroke::MakeKey(stroke->Author, stroke->Group), copy->Id).first->second;
    own.push_back(std::move(copy));
  }
  return own;
}

}  // namespace

void DeletedBoards::Keep(RuntimeMadeObject& element) {
  std::vector<Strokes> all;
  bool any = false;
  for (const QueltWhiteboard* board : element.node().AllBelow<QueltWhiteboard>()) {
    Strokes& strokes = all.emplace_back();
    for (const auto* lines : {&board->History().Committed(), &board->History().Posted()}) {
      for (const WhiteboardHistory::Line& line : *lines) strokes.push_back(line.stroke);
    }
    any = any || !strokes.empty();
  }
  if (any && !element.objectApiID.empty()) kept.Get()[element.objectApiID] = std::move(all);
}

void DeletedBoards::GiveBack(QueltWhiteboard& board) {
  const auto* element = board.node().Above<RuntimeMadeObject>();
  const auto found = element ? kept->find(element->objectApiID) : kept->end();
  if (found == kept->end()) return;
  const std::vector<QueltWhiteboard*> beside = element->node().AllBelow<QueltWhiteboard>();
  const auto place = static_cast<size_t>(std::ranges::find(beside, &board) - beside.begin());
  if (place >= found->second.size()) return;
  const Strokes strokes = std::exchange(found->second[place], {});
  if (std::ranges::all_of(found->second, &Strokes::empty)) kept->erase(found);
  if (!strokes.empty()) board.Restore(AsOnesOwn(strokes));
}

void DeletedBoards::Forget() { kept->clear(); }

}  // namespace Quelt::Whiteboard
