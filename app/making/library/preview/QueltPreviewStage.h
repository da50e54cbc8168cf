#pragma once
#include "app/interface/kit/QueltUIFactory.h"
#include "app/making/library/FilePreview.h"

// How the preview shows one item, and what can be done with it there. Its window builds it, asks it in every frame how
// it stands, and disposes of it in the end.
class QueltPreviewStage : public Object {
 public:
  void Attach(Component& host, const QueltPreviewRequest& item) {
    Host = host;
    Item = item;
  }

  virtual std::string Facts() { return {}; }  // a line about the item
  virtual std::string_view HintKey() { return "preview.hint"; }
  virtual void Build(Box& panel, const Quelt::UI::QueltTheme& theme) = 0;
  virtual void Tick() {}
  virtual void Drag(Vector2 by) {}  // pixels
  virtual void Zoom(float by) {}
  virtual void Recentre() {}
  virtual void Dispose() { End(); }  // answers that are still to come find nobody

  // ---- what has a timeline
  virtual bool Plays() { return false; }
  virtual std::vector<std::string> Choices() { return {}; }  // what else it could play
  virtual int Chosen() { return 0; }
  virtual void Choose(int which) {}
  virtual bool Playing() { return false; }
  virtual void Play() {}
  virtual void Pause() {}
  virtual float Progress() { return -1; }  // 0 to 1; below 0: nobody knows
  virtual void Seek(float share) {}
  virtual double Length() { return 0; }  // seconds
  virtual double At() { return 0; }

  static std::string Clock(double seconds);  // "1:15"
  static std::string Readable(int64_t bytes);
  static Image& Mark(Node& panel, std::string_view icon, const Color& tint, float size);
  bool Failed() const { return failed_; }

 protected:
  // In the place of what isn't there yet, or can't be shown.
  Label& Busy(Node& over);
  void Fail(std::string_view key = "preview.failed");
  void Arrive();

  Ref<Component> Host;
  QueltPreviewRequest Item;

 private:
  void ShowMissing(bool missing);
  Ref<Label> busy_;
  bool failed_ = false;
};
