#pragma once
#include "base/Math.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "base/data/Json.h"

class RuntimeMadeObject;

namespace Quelt::Creator {
class IQuestionType;
struct QuizItem;
}  // namespace Quelt::Creator

namespace Quelt::Mcp {

// The play-through that is under way, if any.
struct PlayThroughNow {
  bool isOn = false;
  std::string room;
  bool (*mayGoOn)() = nullptr;
  std::string cause;  // why the last click failed, in a word for programs
};

// Plays the open space through for an agent, as the person here would: it moves their body, presses prompts, answers
// quizzes and takes things into their hand. All of it counts as theirs. Reports how each step went.
class QueltMcpPlayTest {
 public:
  static constexpr size_t MostSteps = 120;
  static constexpr size_t RoomForPictures = 1'500'000;  // characters: longer answers don't reach the agent

  using Picture = Task<Json> (*)(Json how);  // {"jpg": ...}
  struct How {
    std::string shots = "fail";  // after "all" steps, those that "fail", or else none
    Picture picture = nullptr;
    bool (*mayGoOn)() = nullptr;  // asked all the time: a stop takes effect at once
  };
  static std::string WhyNot();  // empty: it may begin
  static Task<Json> Run(Json steps, How how);
  static bool Running() { return run_->isOn; }
  static bool MayEdit();  // this person the open scene, also on a device where nobody edits

  struct Outcome {
    bool ok = true;
    std::string note = {};
  };
  static Task<Outcome> Do(std::string kind, Json step);
  static Json State();
  // The first answer that the question's type finds right, of those that can be told from its data.
  static Json BestAnswer(const Creator::QuizItem& question, const Creator::IQuestionType* type);

 private:
  struct Over {};  // thrown by Seconds
  class Guard;
  static std::string WhyOver();  // empty: it may go on
  static Task<Outcome> Try(std::string kind, Json step);
  static Task<bool> Wait(double seconds);  // of real time, a frame at least; false: it is over
  static Task<> Seconds(double seconds);   // the same, and ends the step then

  static void Face(Vector3 point);
  static RuntimeMadeObject* Placed(const std::string& id);
  static Outcome NotHere(const std::string& id);
  static Task<std::string> InFront(Ref<RuntimeMadeObject> element);
  static Task<Outcome> Teleport(Json step);
  static Task<Outcome> Use(std::string id);
  static Task<Outcome> Click(std::string id);
  static Task<Outcome> Talk(std::string id, int pick);
  static Task<Outcome> Dialogue(int pick);

  static Task<Outcome> Take(std::string id);
  static Task<Outcome> Put(std::string spot, std::string item);
  static Task<Outcome> Read(std::string document, double seconds);
  static Task<Outcome> Info(std::string id);
  static Task<Outcome> Examine(std::string id);

  static Task<Outcome> Quiz(double wait);

  static inline PerRun<PlayThroughNow> run_;
};

}  // namespace Quelt::Mcp
