#include "app/activity/present/QueltPresentRecord.h"

#include "app/activity/present/QueltPresent.h"
#include "app/activity/voices/QueltVoices.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/SceneRecord.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

constexpr float AskAgain = 5;  // seconds

// What was typed before the scene has a place for it.
struct Coming {
  std::optional<PresentBlock> pieces;  // all of them
  Json sent;                           // as they were when the record was asked for
  bool placing = false, refused = false;
  int room = 0;  // counts them: what belongs to one never gets into the next
};
PerRun<Coming> coming;

void Place();

Task<> PlaceLater(int room) {
  co_await RealSeconds(AskAgain);
  if (coming->room == room) Place();
}

void Placed(bool placed) {
  if (placed) return;  // Settle comes once the room has told of it
  coming->placing = false;
  if (!std::exchange(coming->refused, true)) UI::QueltToasts::ShowKey("zones.createFailed", UI::ToastKind::Error);
  PlaceLater(coming->room).Forget();
}

void Place() {
  if (!coming->pieces || coming->placing) return;
  Draft<PresentBlock> draft;
  *draft = PresentBlock(*coming->pieces);
  if (!draft.Changed()) return coming->pieces.reset();  // all was removed again
  coming->placing = true;
  coming->sent = Record::ToTree(*draft, Record::Blocks);
  SceneRecord::Save(PresentBlock::Block, "present.record.name", draft, Action<bool>(&Placed));
}

// The scene has its record, from here or from somebody else: what was typed meanwhile goes into it too.
void Settle(RuntimeMadeObject& record) {
  if (!coming->pieces) return;
  const PresentBlock there = QueltPresent::Pieces();
  const bool mine = Record::ToTree(there, Record::Blocks) == coming->sent;
  Draft<PresentBlock> draft(mine ? there : PresentBlock());
  *draft = std::move(*coming->pieces);
  coming->pieces.reset();
  coming->placing = coming->refused = false;
  if (draft.Changed()) QueltRecords::Write(record, PresentBlock::Block, draft);
}

// So that they begin at once when somebody says them.
void FetchVoices() {
  for (const NarrationLine& line : QueltPresent::Pieces().lines) QueltVoices::Prepare(line, UI::QueltLoc::Language());
}

}  // namespace

void QueltPresentRecord::Boot() {
  QueltRecords::Add<QueltPresentRecord>(PresentBlock::Block);
  QueltRecords::Changed->Listen(Action<std::string_view, RuntimeMadeObject&>([](std::string_view kind, auto&) {
    if (kind != PresentBlock::Block) return;
    if (RuntimeMadeObject* record = QueltRecords::OfScene(kind)) Settle(*record);
    FetchVoices();
    (*QueltPresent::PiecesChanged)();
  }));
  QueltCreatorNet::InRoomChanged->Listen(Action<bool>([](bool) {
    if (*QueltCreatorNet::Rejoined) return;
    coming->pieces.reset();
    coming->placing = coming->refused = false;
    ++coming->room;
  }));
}

const PresentBlock& QueltPresent::Pieces() {
  static const PresentBlock none;
  const RuntimeMadeObject* record = QueltRecords::OfScene(PresentBlock::Block);
  const auto* feature = record ? record->node().Get<QueltPresentRecord>() : nullptr;
  return feature ? feature->block() : none;
}

const PresentBlock& QueltPresent::Editing() { return coming->pieces ? *coming->pieces : Pieces(); }

void QueltPresent::Change(const std::function<void(PresentBlock&)>& change) {
  Draft<PresentBlock> draft(Editing());
  change(*draft);
  if (!draft.Changed()) return;
  if (RuntimeMadeObject* record = QueltRecords::OfScene(PresentBlock::Block)) {
    QueltRecords::Write(*record, PresentBlock::Block, draft);
    return;
  }
  coming->pieces.emplace(*draft);
  Place();
  (*PiecesChanged)();
}

}  // namespace Quelt::Creator
