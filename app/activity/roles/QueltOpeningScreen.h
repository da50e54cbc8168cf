#pragma once
#include "app/activity/players/PlayersSetup.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

// A colour with a picture over the whole screen, for a few seconds after one has arrived. Roles are chosen after it.
class QueltOpeningScreen final : public Component {
 public:
  static void Boot();
  static bool Arrive(const OpeningScreenDef& settings);  // false: there is none to be shown
  static void Stop();
  static bool Showing();
  static Task<> WhenGone(Cancel cancel = {});

  void OnFrame() override;
  void OnDestroy() override { Finish(); }

 private:
  void Begin(const OpeningScreenDef& settings);
  void Build();
  bool Covered() const;
  Task<> LoadPicture(std::string link);
  void Finish();
  static inline Only<QueltOpeningScreen> instance_;
  OpeningScreenDef settings_;
  Ref<Node> screen_;
  Ref<Group> group_;
  Ref<Image> colour_, picture_;
  double arrivedAt_ = 0, shownAt_ = -1, pictureAt_ = -1;
  bool showing_ = false;
};

}  // namespace Quelt::Creator
