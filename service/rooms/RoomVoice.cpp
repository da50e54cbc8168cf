/*
 * Ties a separate connection for voice to a place that already exists, and passes sound on between
 * members. Follow checks the place's secret and makes the connection the member's voice line;
 * OnVoice then handles its records, which either choose groups or carry sound. Sound is appended
 * to each listener's `unheard` before Plan is called.
 */
#include "base/data/Hash.h"
#include "service/rooms/Room.h"

using Protocol::Say;
using Protocol::Tell;

void Room::Follow(std::shared_ptr<Peer> voice, int32_t actor, std::string_view secret) {
  auto place = state_->places().find(actor);
  if (place == state_->places().end() || !Hash::EqualInConstantTime(Hash::Sha256(secret), place->second.secretHash)) {
    return SendBack(std::move(voice), Tell::JoinFailed,
                    [](WireWriter& to) { to.Int(Protocol::PlaceGone).Text("No such place"); });
  }
  Member& member = members_[actor];
  if (member.voice) member.voice->Close(17);
  member.voice = std::move(voice);
  member.voice->actor = actor;
  member.unheard.clear();
  member.voice->Tell(Tell::Following, [](WireWriter&) {});
  member.voice->MoveIn(loop_, *this);
}

// From group 2 on, people are among themselves. Who is in one stands in his values, where the master writes it; those
// who host hear all.
bool Room::IsInGroup(int32_t actor, uint8_t group) const {
  if (group < 2) return true;
  const RoomState::Place& place = state_->places().at(actor);
  const auto known = known_.find(place.user);
  if (known != known_.end() && known->second.hosts) return true;
  const int32_t* own = place.properties.Get<int32_t>("vg");
  return own && *own == group;
}

void Room::OnVoice(Peer& peer, Say what, WireReader& record) {
  Member& speaker = members_[peer.actor];
  if (what == Say::Groups) {
    speaker.spokenGroup = record.Byte();
    speaker.hears = {true};  // nobody is deaf to group 0
    // Each byte is a group, and the list replaces the earlier one: bytes 2 and 5 leave 0, 2 and 5
    // heard. The cast keeps groups from 128 on from becoming negative indexes.
    for (char group : record.Text()) speaker.hears[static_cast<uint8_t>(group)] = true;
    return;
  }
  // Checked for each sound, not when the group is chosen, since "vg" may change in between.
  if (speaker.muted || !IsInGroup(peer.actor, speaker.spokenGroup)) return;
  uint32_t number = record.Small();
  std::string_view sound = record.Text();
  if (!record.Whole() || sound.size() > 1500) return Refuse(peer, "voice that makes no sense");
  std::string told;
  Protocol::Append(told, Tell::Voice, [&](WireWriter& to) { to.Int(peer.actor).Count(number).Text(sound); });
  for (auto& [actor, listener] : members_) {
    // Old voice is worse than none.
    if (actor == peer.actor || !listener.voice || !listener.hears[speaker.spokenGroup] || listener.voice->Unsent() ||
        !IsInGroup(actor, speaker.spokenGroup))
      continue;
    listener.unheard += told;
  }
  Plan();
}
