#pragma once
#include "app/worlds/practical/SDK_Chimie_Protocol.h"

// A tutorial: its steps stand on the board one by one, and it says itself what each report of an instrument means.
class SDK_Chimie_TutorielAbstract : public SDK_Chimie_Protocol {
 public:
  static constexpr const char* Solution = "solution";
  virtual void Begin() = 0;
  int Etape() const { return step_; }
  void SayStep();  // on the board
  std::string_view ToDo() const override { return said_; }
  bool Finished() const { return step_ == last_; }

 protected:
  // `key` begins the names of its texts; the last step only says goodbye.
  SDK_Chimie_TutorielAbstract(const char* key, int last) : key_(key), last_(last) {}
  void GoTo(int step);
  Node& PutTube(Vector2 place, float amount);  // in a rack of its own
  void LayOut(const std::string& objects);     // lines as in a protocol

 private:
  const char* key_;
  int last_, step_ = 0;
  std::string said_;
};
