#pragma once
#include "app/activity/scoring/QueltScore.h"
#include "app/interface/notices/ScreenCard.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/network/hub/RoomEntries.h"
#include "base/Only.h"
#include "engine/scene/Component.h"

namespace Quelt::UI {
class ProgressBar;
}

namespace Quelt::Creator {

// What learners see of their scores while they play: up to three pills at the top, what changes below them, badges as
// they are earned, and a card with all of it.
class ScoreHud final : public Component {
 public:
  static bool Live();   // the player here sees scores at the moment
  static bool InUse();  // the scene is scored at all
  static std::vector<const ScoreDef*> Shown();
  static void Open();
  static void Close();
  static bool IsOpen();

  // ---- pieces that all screens about scores share
  static std::string Words(const ScoreDef& score, float value);
  static std::string Change(float by);      // "+2.5"
  static std::string Percent(float level);  // "72 %", or "-" where nothing counted yet
  static std::string Ordinal(int place);    // "2nd"
  static Box& Tile(Node& row, std::string_view value, std::string_view caption);
  static void SkillBar(Node& parent, const SkillDef& skill, float level);
  static Box& Stars(Node& parent, const GradeResult& grade, float size);  // three, of which some are full
  static void BadgeIcon(Node& parent, const BadgeDef& badge, float size, bool earned);
  // With how many there are.
  static void Badges(Node& parent, const std::vector<BadgeDef>& all, const std::vector<std::string>& earned,
                     float size);
  enum class When : uint8_t { Playing, Results };  // some rankings only show in the results
  static bool ShowsPlaces(When when);              // to the player here
  static int Place(When when);                     // on the leaderboard; 0: none, or it isn't for the player here
  static void PlaceLine(Node& parent, When when);
  static std::string PlaceWords(When when);
  static ::Label& Paint(::Label& words, Color colour);  // whatever the theme

  static void Boot();
  void OnCreate() override;
  void OnFrame() override;

 private:
  struct Pill {
    std::string score, words;
    Ref<UI::ScreenCard> card;
    Ref<::Label> value;
    Ref<UI::ProgressBar> bar;
    Ref<Box> change;
    float sum = 0;  // of changes that are shown together
    double since = 0;
  };
  static std::vector<const ScoreDef*> Pills();
  void HearPlayer(RoomPlayer* player, const RoomTable& changes);
  void Forget();
  void Refresh();
  void BuildPills(const std::vector<const ScoreDef*>& shown);
  void ShowChange(Pill& pill, float by);
  void FadeChanges();
  void FillCard();
  static void Toast(const std::string& badge);
  static std::string OnWrist();

  static inline Only<ScoreHud> instance_;
  const Own<RoomEntries<std::string>> teams_ = Make<RoomEntries<std::string>>(QueltScore::TeamPrefix);
  const Own<RoomRecord<std::string>> room_ = Make<RoomRecord<std::string>>(QueltScore::RoomKey);
  std::map<std::string, float, std::less<>> last_;  // what the player here had, in this room
  std::vector<Pill> pills_;
  std::string built_;
  Own<CreatorModal> card_;
  bool stale_ = true, changing_ = false;
};

}  // namespace Quelt::Creator
