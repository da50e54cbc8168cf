#pragma once
#include <map>

#include "app/activity/zones/QueltZone.h"
#include "app/network/hub/QueltCreatorNet.h"

class SoundSource;

namespace Quelt::Creator {

// Lets people in a voice zone talk among themselves, and elsewhere those whose role is heard by their team alone. Each
// device speaks and listens to groups; the one that decides writes who belongs to which, and the service lets nobody
// else in.
class ZoneVoices final : public Object {
 public:
  ZoneVoices();
  void Apply();   // for who plays here
  void Decide();  // for everybody, on the deciding device

  // The group in which people of a zone talk: its own, or the next free one if another zone has that. 0: none.
  static int GroupOf(const QueltZone& zone);
  static int Free();  // the lowest that no zone has

 private:
  // The voice group of somebody's team, if there are roles that only their team hears. 0: none.
  static int TeamGroupOf(const RoomPlayer* player);
  struct Groups {
    uint8_t spoken = 0;
    std::vector<uint8_t> heard;
    bool operator==(const Groups&) const = default;
  };
  void Choose();
  void Flatten(bool flat);
  static std::map<std::string, int, std::less<>> Share();
  static int Shared(std::string_view id);
  static inline PerRun<std::map<std::string, int, std::less<>>> shared_;
  static inline PerRun<bool> stale_{true};
  std::optional<Groups> applied_;
  std::map<int32_t, int> told_;  // by actor
  bool undecided_ = true, unchosen_ = true, flat_ = false;
  std::vector<std::pair<Ref<SoundSource>, float>> flattened_;  // and how much each was heard in space
};

}  // namespace Quelt::Creator
