/*
 * Declares the panel that other code opens, closes and asks to save through static functions, so
 * that no caller has to hold a pointer to it. The instance sits in live_, and what it lists are
 * entries of QueltSceneChanges. It owns marks_ as well, which can show such entries in the space.
 */
#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/making/saving/QueltSceneMarks.h"

// The card above the bar of tools that lists what isn't saved yet. From here it is saved, or taken back.
class QueltSceneChangesPanel final : public Component {
 public:
  static constexpr float Width = 440;
  static constexpr size_t MostRows = 60;
  // The order matters: before there is a panel, live_ is empty and canvas_ must not be reached. A
  // panel whose canvas is switched off counts as closed.
  static bool IsOpen() { return live_ && live_->canvas_->enabled(); }
  static inline PerRun<Event<>> ClearAsked;
  static void Toggle();
  static void Open();
  static void Close();

  static void SaveAll();
  static void SaveShortcut();
  static void AskRevert();
  static void AskClear();
  static void AskLoad();

  static std::string Detail(const QueltSceneChanges::Entry& entry);
  void OnFrame() override;
  void OnLateFrame() override;

 private:
  using Entry = QueltSceneChanges::Entry;
  static QueltSceneChangesPanel& Ensure();
  void Build();
  void Hear();
  void Fill();
  void AddRow(const Entry& entry);
  void ShowStatus();
  void Mark();
  void Place();
  void Pick(const std::string& id);
  void AutoSave(bool on);
  Routine Revert();
  Routine Clear();
  Routine LoadSaved();

  static inline Only<QueltSceneChangesPanel> live_;
  Ref<Canvas> canvas_;
  Ref<Box> card_, list_;
  Ref<Label> status_;
  Ref<Node> headIcon_, empty_, scroll_;
  float listHeight_ = 0;  // where there is room
  Ref<Quelt::UI::QueltButton> save_, revert_;
  Ref<::Toggle> show_, auto_;
  Live<QueltSceneMarks> marks_;
  double placeAgain_ = 0;
  bool stale_ = true;
};
