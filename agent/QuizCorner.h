#pragma once
#include "agent/AgentClient.h"

// Builds a corner with a quiz before the person for whom the agent works, as an agent would: it looks where she stands,
// places things and writes a script.
class QuizCorner {
 public:
  explicit QuizCorner(AgentClient& agent) : agent_(agent) {}
  void Build();

 private:
  Json Status() const;
  void FindSpot();
  Json At(double right, double up, double ahead) const;  // seen from where she stands
  std::string Model(const char* name);                   // by its name in the catalogue
  std::string WriteQuiz();
  void Furnish();
  void WriteScript(const std::string& quiz);

  AgentClient& agent_;
  double x_ = 0, y_ = 0, z_ = 0, facing_ = 0;
  std::string button_;
};
