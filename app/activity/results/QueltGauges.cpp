/*
 * Keeps track of which score gauges the local player sees and what value each one shows. Show and
 * Hide send an Order as a notice. Obey applies it to the receiver's own list, which is stored as
 * text in that player's room info, and the listener set up in Boot raises Changed when that entry
 * changes. Separately, pending_ holds changes an answer would make and sent_ those just committed;
 * ShownValue adds both to the real score, so a gauge can run ahead of it.
 */
#include "app/activity/results/QueltGauges.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/results/GaugeDriver.h"
#include "app/activity/results/ScoreHud.h"
#include "app/blocks/language/EachBlock.h"
#include "app/blocks/pages/ProjectRepository.h"
#include "app/blocks/world/PutBack.h"
#include "app/interface/focus/EditMode.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

struct Order {
  std::string score, character;
  bool show = false;
  FIELDS(score, character, show)
};

// Each receiver edits only its own list. The old entry of a score goes before a new one is added,
// so showing it again with another character moves the gauge instead of doubling it. An order with
// an empty score removes all entries.
void Obey(RoomPlayer*, const Order& order) {
  const std::vector<QueltGauges::Seen> before = QueltGauges::Mine();
  std::vector<QueltGauges::Seen> now = before;
  std::erase_if(now, [&](const auto& one) { return order.score.empty() || one.score == order.score; });
  if (order.show) now.push_back({order.score, order.character});
  // An order that changes nothing, such as hiding a gauge that isn't shown, writes nothing to the
  // room.
  if (now != before)
    Net::SetInfo(Net::Me(), QueltGauges::Key, now.empty() ? RoomValue() : RoomValue(Record::Write(now)));
}

// Makers who stop a page see the space as it was before.
void HideGaugesOf(const std::string& page) {
  const auto document = ProjectRepository::Instance().TryGetPage(page);
  if (!document) return;
  const auto hide = [](const UnifiedBlock& block) {
    // Only a score written as a literal string can be hidden here; one that a block would compute
    // has no name to read.
    const SocketValue* score = block.Type.starts_with("gauge_show") ? block.Find("score") : nullptr;
    if (score && score->literal.is_string()) QueltGauges::Hide(score->literal.get<std::string>(), std::nullopt);
  };
  for (const UnifiedBlock& script : document->Roots) EachBlock(script, hide);
}

// Gauges tied to a character are left out, as are scores the setup doesn't know.
std::string OnWrist() {
  if (EditMode::IsOn()) return {};
  std::vector<std::string> all;
  for (const QueltGauges::Seen& one : QueltGauges::Mine()) {
    const ScoreDef* score = QueltScore::Setup().Score(one.score);
    if (score && one.character.empty())
      all.push_back(score->Name() + " " + QueltGauges::Percent(*score, QueltGauges::ShownValue(one.score)));
  }
  return Text::Join(all, "  ·  ");
}

}  // namespace

// An empty score is dropped here, because Obey would take it to mean every gauge.
void QueltGauges::Show(const std::string& score, const std::string& character, const People& people) {
  if (!score.empty()) ForPeople::Tell(ShowNotice, score, Order{score, character, true}, people);
}

void QueltGauges::Hide(const std::string& score, const People& people) {
  ForPeople::Tell(ShowNotice, score, Order{score, "", false}, people);
}

std::vector<QueltGauges::Seen> QueltGauges::Mine() {
  const std::string_view text = Net::Info(Net::Me(), Key);
  if (text.empty()) return {};
  auto all = Record::Read<std::vector<Seen>>(text).OrDefault();
  std::erase_if(all, [](const Seen& one) { return one.score.empty(); });
  return all;
}

// ---- what an answer would change

void QueltGauges::Preview(const ByName<float>& changes) {
  // Changes this small in either direction are treated as none. The new preview replaces the
  // former one entirely.
  constexpr float Least = 0.0001f;
  pending_->clear();
  for (const auto& [score, change] : changes) {
    if (!score.empty() && std::abs(change) > Least) (*pending_)[score] = change;
  }
  (*Changed)();
}

void QueltGauges::ClearPreview() {
  if (pending_->empty()) return;
  pending_->clear();
  (*Changed)();
}

void QueltGauges::CommitPreview(const ScoreReason& why) {
  if (pending_->empty()) return;
  constexpr double Arrives = 2;  // seconds: until then the gauge would jump back
  // Emptying pending_ first keeps ShownValue from counting a change twice, as pending and as sent.
  for (const auto& [score, change] : std::exchange(*pending_, {})) {
    if (!QueltScore::Setup().Score(score)) continue;
    (*sent_)[score] = {QueltScore::Get(score), change, Clock::RealTime() + Arrives};
    // Must follow the entry in sent_, which needs the value from before the addition.
    QueltScore::Add(score, change, QueltScore::Mine(), why);
  }
  (*Changed)();
}

float QueltGauges::Pending(std::string_view score) {
  const auto found = pending_->find(score);
  return found == pending_->end() ? 0 : found->second;
}

// With a score of 10 and a preview of +5 this gives 15, if Clamp allows it. After the commit it
// stays 15 while Get still returns 10, for at most two seconds; once Get returns 15, the sent
// change no longer counts, so it never shows 20.
float QueltGauges::ShownValue(std::string_view score) {
  const ScoreDef* def = QueltScore::Setup().Score(score);
  if (!def) return 0;
  const float now = QueltScore::Get(score);
  const auto sent = sent_->find(score);
  const bool waits = sent != sent_->end() && sent->second.before == now && Clock::RealTime() < sent->second.until;
  return def->Clamp(now + Pending(score) + (waits ? sent->second.change : 0));
}

std::string QueltGauges::Percent(const ScoreDef& score, float value) {
  return ScoreHud::Percent(score.Share(value) * 100);
}

Color QueltGauges::Tone(float goodness) {
  goodness = Clamp01(goodness);
  // Two halves that meet at Middle: 0.25 lies halfway from Bad to Middle, 0.75 halfway from Middle
  // to Good.
  return goodness < 0.5f ? Lerp(Bad, Middle, goodness * 2) : Lerp(Middle, Good, goodness * 2 - 1);
}

void QueltGauges::Boot() {
  Scenes::Kept().Add("QueltGauges").Add<GaugeDriver>();
  Net::OnNotice(ShowNotice, &Obey, [](const RoomPlayer* by) {
    return QueltPlayers::ByScript(by, {"gauge_show_over", "gauge_show_screen", "gauge_hide"});
  });
  Net::KeepUntilHeard(ShowNotice);
  Net::PlayerChanged->Listen(Action<RoomPlayer*, const RoomTable&>([](RoomPlayer* player, const RoomTable& changes) {
    if (changes.Find(Key) && (!player || player == Net::Me())) (*Changed)();
  }));
  // A preview survives only when the player is in the room again by rejoining.
  Net::InRoomChanged->Listen(Action<bool>([](bool in) {
    if (!in || !*Net::Rejoined) ClearPreview();
  }));
  PutBack::Stopped->Listen(Action<const std::string&>(&HideGaugesOf));
  QueltWristMenu::AddStatus("gauges", "speed", &OnWrist);
}

}  // namespace Quelt::Creator
