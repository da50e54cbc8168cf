#pragma once
#include "app/people/pointing/Readable.h"
#include "app/space/media/QueltPdfLibrary.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "rooms/RoomView.h"

class PdfControls;
struct QueltElementProps;

// Shows a document one page at a time. Whoever may turns the page, for themselves or for the room, as the element's
// properties say.
class QueltPdfBoard final : public Component, public Readable {
 public:
  static constexpr const char* PageMessage = "RPC_Pdf_Page";

  Ref<SpriteRenderer> page;      // the first one below it, if none is set
  Ref<ViewImageOnClick> opener;  // shows the page large; that of its node, if none is set

  void Show(const TPDocument& record);
  void Begin(Action<> done);  // told once the first page is there, or will never be
  void Failed();

  // Pages count from 1. False: there are none, or this user may not.
  void BeginAnew();  // at the first page, for whoever sees the same
  bool Turn(int target);
  bool Step(int step) { return Turn(std::min(wanted_, Count()) + step); }  // the page on its way counts
  bool MayTurn() const;
  void TellReturned(const RoomPlayer& player);  // the page, if the room doesn't keep it
  static inline PerRun<AnyOf<>> Leads;          // who plays here may also do what hosts do

  int Count() const { return static_cast<int>(pages_.size()); }
  int Page() const { return drawn_ > 0 ? drawn_ : wanted_; }
  bool Ready() const { return !pages_.empty(); }
  bool Unavailable() const { return unavailable_; }
  int Document() const { return doc_; }
  QueltElementProps Props() const;
  bool IsOpen() const;           // its page is seen large
  static QueltPdfBoard* Open();  // the one that is

  // How large every page is: its longer side, in the units of the board.
  float Held() const { return held_ * baseScale_.x; }

  std::optional<Words> ToRead() const override;
  void OnCreate() override;
  void OnFrame() override;

 private:
  void Tell(int target);
  void RPC_Pdf_Page(int32_t target, const SentBy& by);
  void ForgetPage();
  void Ask();
  void OnPages(int doc, const QueltPdfLibrary::PageList& pages);
  void Go(int target);
  void Draw(int number);
  void OnPicture(int turn, int number, const Own<Sprite>& picture);
  void Put(const Own<Sprite>& picture);
  void FirstDrawn();
  void TryLater();
  void Refresh();

  QueltPdfLibrary::PageList pages_;
  int doc_ = 0, wanted_ = 1, drawn_ = 0, turn_ = 0;
  bool asked_ = false, unavailable_ = false, heard_ = false, firstDrawn_ = false;
  std::vector<Action<>> whenFirstDrawn_;
  Vector3 baseScale_ = One;
  float held_ = 9;
  static constexpr double FirstPause = 4;                 // seconds
  double nextLook_ = 0, again_ = 0, pause_ = FirstPause;  // again_: when what failed is tried again, or 0
  Ref<PdfControls> controls_;
};
