#pragma once
#include "app/making/panels/CreatorUI.h"
#include "app/making/panels/InspectorTab.h"

namespace Quelt::Creator {

// A page that shows and changes properties of the chosen thing. Its controls follow what others change.
class PropertyTab : public InspectorTab {
 public:
  void Build(Node& page, RuntimeMadeObject& object) final;
  void Tick(RuntimeMadeObject& object) override { Fill(); }

 protected:
  using Props = QueltElementProps;
  virtual void AddRows() = 0;
  void OnFill(std::function<void()> fill) { fills_.push_back(std::move(fill)); }
  void Only(Node& row, std::function<bool()> shown);  // while that holds
  void Fill();
  void Change(const std::function<void(Props&)>& change, bool paced = false);

  Ref<RuntimeMadeObject> object_;
  Ref<Node> page_;
  Props props_;  // as they are now, with what is still to be told
  bool filling_ = false;

 private:
  std::vector<std::function<void()>> fills_;
};

}  // namespace Quelt::Creator
