#pragma once
#include <set>

#include "app/activity/results/HostWork.h"
#include "app/interface/panels/Studio.h"
#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::UI {
class ProgressBar;
}

namespace Quelt::Creator {

// The class at work: a row for each person, those who need help first, and help for the one who is chosen. Rows change
// in place, so that nobody's click or scrolling is lost; they trade places only while the pointer is elsewhere.
class HostPeople final : public Object {
 public:
  explicit HostPeople(Studio& studio);
  void Build();         // into the studio's areas
  void Refresh();       // each frame: what has changed
  void SetupChanged();  // it is built anew once nobody uses it
  int32_t chosen() const { return chosen_; }

 private:
  struct Cell {
    Ref<::Label> label;
    std::string said;
    void Say(std::string words);
  };
  struct Row {
    int32_t line = 0;  // whose face it shows: who comes back has a new row
    Ref<Node> node;
    Ref<Image> mark, team;
    Ref<UI::ProgressBar> share;
    Cell name, letter, task, since, skills, quiz;
    std::vector<Cell> scores;
    HostWork::State state = HostWork::AtWork;
    bool shown = false, fellShort = false;  // short: their tasks are over, and some weren't done
  };
  void BuildTable();
  void BuildHead(Node& table);
  Row& RowOf(RoomPlayer& player);
  void Update(RoomPlayer& player);
  void UpdateTeam(Row& row, const RoomPlayer& player) const;
  void UpdateFigures();
  void Fit();
  ::Label& Spare(::Label& cell);  // of a column that gives way
  void Sort();
  void Choose(int32_t person);
  void Mark(Row& row, bool chosen) const;
  static std::vector<RoomPlayer*> People();  // without hosts
  bool Finds(const RoomPlayer& player) const;

  Studio& studio_;
  Ref<Box> rows_, head_;
  Ref<Node> nobody_;
  Ref<TextField> search_;
  std::map<int32_t, Row> all_;  // by person, as are the next
  std::map<std::string, Cell> figures_;
  std::set<int32_t> stale_;
  std::vector<int32_t> order_;
  bool allStale_ = true;
  int32_t chosen_ = 0;
  bool hasQuiz_ = false, setupChanged_ = false;
  double next_ = 0;
  float stripWidth_ = 0;
  bool narrow_ = false;
  std::vector<Ref<Node>> spare_;
  Own<class HostHelp> help_;
};

}  // namespace Quelt::Creator
