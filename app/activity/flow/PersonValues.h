#pragma once
#include <optional>
#include <string>

class RoomPlayer;

namespace Quelt::Creator {

// Numbers that a person's own device alone would know: the points of a dialogue, how often they photographed a thing.
// Each device shows them to the others, since scripts about that person may run there. Who comes back has them again.
//
//   PersonValues::Show("photos", subject, 3);          // of who plays here
//   PersonValues::Of(who, "photos", subject);          // none where nothing was shown; `who` null: who plays here
class PersonValues {
 public:
  static constexpr const char* Prefix = "pv.";
  static void Show(const std::string& what, const std::string& id, float value);
  static std::optional<float> Of(const RoomPlayer* who, const std::string& what, const std::string& id);
  static bool IsOther(const RoomPlayer* who);  // not who plays here
};

}  // namespace Quelt::Creator
