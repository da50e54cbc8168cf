#pragma once
#include "app/people/pointing/Readable.h"
#include "app/worlds/practical/ProtocolFile.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

// The board behind the bench: the steps of the protocol with a box each, on as many pages as they need, and below them
// a warning that goes after a while.
class ProtocolBoard final : public Component, public Readable {
 public:
  static constexpr Vector2 Size{1180, 860};  // millimetres
  static constexpr double WarningSeconds = 15;
  static ProtocolBoard& Build(Node& parent, std::string name);

  void Write(const ProtocolFile& protocol);
  void Say(std::string_view words);  // instead of steps
  void Tick(int step, int part);
  void Turn(int step, int part);  // to the page on which that step stands
  void TurnPage(int by);          // after the last one comes the first
  void Warn(const std::string& words);
  void EndWarning();

  bool Ticked(int step, int part) const;
  int pages() const { return static_cast<int>(pages_.size()); }
  int page() const { return page_; }
  const std::string& warning() const { return warning_->text(); }

  std::optional<Words> ToRead() const override { return Words{node().Get<Box>()->Corners()}; }
  void OnFrame() override;

 private:
  struct Line {
    int page = 0;
    Ref<Image> box;
    Ref<Node> tick;
  };
  Node& AddPage();
  void Show(int page);
  Label& Add(Node& page, std::string_view words, float left, float size, const Color& color, bool bold);
  std::vector<Ref<Node>> pages_;
  std::map<std::pair<int, int>, Line> lines_;
  Ref<Label> warning_, number_;
  float used_ = 0;  // of the height of the last page
  int page_ = 0;
  double warnedUntil_ = 0;
};
