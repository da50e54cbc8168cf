#pragma once
#include <map>

#include "app/space/elements/RuntimeMadeObject.h"

// Changes an element while somebody pulls at a slider: here at once, for everybody a few times a second, and at last as
// it was left. Stands on the element while anything waits.
class PacedChanges final : public Component {
 public:
  static constexpr double SendEvery = 0.2;  // seconds

  // Its properties, all of them. Without pace they are told at once.
  static void Send(RuntimeMadeObject& element, const std::string& properties, bool paced);
  // A call that a component of the element answers.
  template <class Value>
  static void Send(RuntimeMadeObject& element, std::string call, const Value& value, bool paced) {
    element.node().Need<PacedChanges>().Take(std::move(call), RoomValue(value), paced);
  }
  // With all that is still to be told.
  static std::string PropertiesOf(const RuntimeMadeObject& element);
  static bool Waits(const RuntimeMadeObject& element);  // something is still to be told
  static void FlushAll();                               // before one leaves

  void OnFrame() override;
  void OnDisable() override { Flush(); }

 private:
  static int64_t Turn();
  static bool Pulled();
  void Take(std::string call, RoomValue value, bool paced);
  void Show(const std::string& call, const RoomValue& value);
  void Paced(bool paced);
  void Flush();

  std::optional<std::string> properties_;
  std::map<std::string, RoomValue> calls_;
  int64_t turn_ = 0;
};
