#pragma once
#include "app/space/looks/PictureFrame.h"
#include "app/space/media/ElementMedia.h"
#include "base/PerRun.h"

class RoomPlayer;
struct SentBy;

// Dresses an element as its properties say: its texts, its lamps, its picture, and what plays in it. Does so again and
// again, for what an element shows may come later than its properties.
class QueltElementTraits final : public ElementMedia {
 public:
  static constexpr double CheckSeconds = 0.25;
  static void Apply(Node& element, std::string_view properties);
  static inline PerRun<Event<QueltElementTraits&>> Adopted;  // one has other properties, or may have
  void Adopt(QueltElementProps props);
  void Wear();
  void Light(std::optional<bool> on);           // its lamps, while people play; none: as its makers have set them
  void TellReturned(const RoomPlayer& player);  // how its film or sound stands, if the room doesn't keep that

  void OnCreate() override;
  void OnLateFrame() override;

 private:
  void WearElement();
  void RPC_ChangeMaterialsColors(float r, float g, float b, float a);
  void RPC_Media_Command(const std::string& action);
  void RPC_Set_Media_State(bool playing, float seconds, const SentBy& by);
  void WearWords();
  void WearPicture();
  void WearLamps();
  Live<std::optional<bool>> lit_;
  void WearDetail();
  void WearFacing();
  Live<PictureFrame> frame_;
  Live<double> nextCheck_;
  Live<int> detailed_;  // the size of the tree that is shown in full detail; 0: none is
};
