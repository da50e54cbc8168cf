/*
 * Declares the previews that stand still. The document preview builds on the picture preview and
 * replaces only where pictures come from, so enlarging and moving work the same for its pages.
 * Text and sign previews take neither dragging nor zooming.
 */
#pragma once
#include "app/backend/records/SceneDocument.h"
#include "app/making/library/preview/QueltPreviewStage.h"
#include "engine/interface/controls/Control.h"

// A picture, to be enlarged and moved.
class QueltPreviewImageStage : public QueltPreviewStage {
 public:
  static constexpr float Largest = 6;
  std::string Facts() override;
  std::string_view HintKey() override { return "preview.hintFlat"; }
  void Build(Box& panel, const Quelt::UI::QueltTheme& theme) override;
  void Drag(Vector2 by) override;
  void Zoom(float by) override;
  void Recentre() override;

 protected:
  // Called at the end of Build. An override has to reach Show or Fail in the end, or the loading
  // words stay.
  virtual void Load();
  void Show(const Own<Sprite>& picture);
  Ref<Box> Frame;
  // May be gone by the time a picture arrives, so Show tests it first.
  Ref<Image> Art;

 private:
  void Apply();
  float zoom_ = 1;
  Vector2 shift_;
};

// The pages of a document, one at a time.
class QueltPreviewDocStage final : public QueltPreviewImageStage {
 public:
  static constexpr float PillRoom = 60;
  std::string Facts() override;
  std::string_view HintKey() override { return Several() ? "preview.hintPages" : "preview.hintFlat"; }
  void Build(Box& panel, const Quelt::UI::QueltTheme& theme) override;
  void Tick() override;
  int Page() const { return at_; }

 protected:
  void Load() override;

 private:
  bool Several() const { return pages_.size() > 1; }
  void BuildPill(Node& under, const Quelt::UI::QueltTheme& theme);
  void Take(const std::vector<QueltPdfPage>& pages);
  void Open(int page);

  std::vector<QueltPdfPage> pages_;
  // at_ counts from 1, while pages_ counts from 0; Open subtracts one when it looks up the
  // address.
  int at_ = 1, turn_ = 0;  // turn: the latest page that was asked for
  Ref<Box> panel_, pill_;
  Ref<Button> back_, next_;
  Ref<Label> counter_;
};

// Words in their own colour, adjusted to be legible on the panel. They don't change after Build.
class QueltPreviewTextStage final : public QueltPreviewStage {
 public:
  std::string Facts() override;
  std::string_view HintKey() override { return "preview.hintStill"; }
  void Build(Box& panel, const Quelt::UI::QueltTheme& theme) override;

 private:
  // Kept for Facts, which counts its characters and words.
  std::string body_;
};

// The sign of a kind that has nothing to show: lights, cameras, points.
class QueltPreviewMarkStage final : public QueltPreviewStage {
 public:
  std::string Facts() override;
  std::string_view HintKey() override { return "preview.hintStill"; }
  void Build(Box& panel, const Quelt::UI::QueltTheme& theme) override;
};
