#pragma once
#include "app/activity/pdf/KitPdf.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/panels/CreatorModal.h"
#include "base/Only.h"
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// What a learner sees at the end: the grade, the scores, skills, badges, tasks, and what is worth another look. They
// can keep it as a PDF. It follows the values, as points may still be on their way, until a new session begins.
class ScoreResults final : public Component {
 public:
  static void Boot();
  static void Show(const std::string& session);  // to which they belong; empty: none
  static bool IsOpen();
  static Task<> SavePdf();
  static std::string TimeSpent();  // in this room

  void OnCreate() override;
  void OnFrame() override;

 private:
  bool IsWanted() const { return wanted_; }
  void Open();
  void Make();
  void Fill();
  bool IsRead() const;
  void Keep();
  void Hide();
  void AddGrade(const std::optional<GradeResult>& grade);
  void FillFacts(Node& body) const;
  void FillDetails(Node& body);
  void FillReview(Node& column) const;
  static void FillQuizzes(Node& column);
  void FillTasks(Node& column) const;
  void Record(const std::string& session) const;
  void AskFor(ScreenTurns::Kind kind);
  static void SinceArrival();

  static inline Only<ScoreResults> instance_;
  static inline PerRun<double> joinedAt_{0.0};
  Own<CreatorModal> modal_;
  Ref<Node> grade_;
  double openedAt_ = 0;
  std::string language_;                 // in which it was filled
  bool stale_ = false, wanted_ = false;  // wanted: it is open, or waits for its turn
  bool isLate_ = false;                  // one's points have changed since it was kept
  std::optional<KitPdf> kept_;           // it shows how a session ended that is over
};

}  // namespace Quelt::Creator
