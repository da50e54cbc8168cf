#pragma once
#include "base/Only.h"
#include "engine/web/WebPage.h"

// A web page over the whole screen, for the person here alone. While it is open they stand still, and no click reaches
// the world.
class QueltWebWindow final : public Component {
 public:
  static constexpr int Order = 30450;
  static inline Only<QueltWebWindow> Opened;
  static bool IsOpen() { return bool(Opened); }
  static void Open(const std::string& address);  // in place of one that is open
  static void CloseOpen();
  void Close();

  static std::string Host(const std::string& address);  // of what is no address: itself
  std::string Current() const;                          // where the person has gone from there

 private:
  void Build();
  void BuildNotice(Node& page);
  std::string url_;
  Ref<WebPage> browser_;
  Ref<Node> notice_;  // in place of a page that can't be shown
};
