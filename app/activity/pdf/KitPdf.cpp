/*
 * Records the pages of a PDF as a list of steps and later plays them back into cairo and Pango.
 * The methods of KitPdf append to steps_, and nothing is measured or drawn until Bytes() hands the
 * steps, in order, to a PdfPages. That object keeps the state of the playback: one surface, one
 * text layout and the height reached on the page. Flowing steps go down from y_, while placed ones
 * count from the lower edge of a sheet through high_. Playbacks share one font map, so Bytes()
 * holds fontsInUse throughout.
 */
#include "app/activity/pdf/KitPdf.h"

#include <cairo/cairo-pdf.h>
#include <fontconfig/fontconfig.h>
#include <pango/pangocairo.h>
#include <pango/pangofc-fontmap.h>

#include <cmath>
#include <memory>
#include <mutex>

#include "base/Text.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "engine/interface/text/FontFolder.h"

namespace Quelt::Creator {

namespace {

constexpr float TextWidth = KitPdf::Width - 2 * KitPdf::Margin;
// Text of size 20 takes 27 points a line, and its baseline lies 6 above the line's lower edge.
constexpr float LineHeight = 1.35f, Baseline = 0.3f;  // of the size; the baseline counts from the line's lower edge
// The room covers one line of caption, 9 * 1.35 = 12.15, and the 6 points left below it.
constexpr float CaptionSize = 9, CaptionGrey = 0.35f, CaptionRoom = 20;

// The freeing function is part of the type, so a Held is no larger than a plain pointer.
template <auto Free>
struct Freed {
  template <class T>
  void operator()(T* thing) const {
    Free(thing);
  }
};
template <class T, auto Free>
using Held = std::unique_ptr<T, Freed<Free>>;
using Surface = Held<cairo_surface_t, cairo_surface_destroy>;

// Emoji are pictures of one size: this fits them to the text.
constexpr char ScaledEmoji[] = R"(<fontconfig>
  <match target="font">
    <test name="outline"><bool>false</bool></test>
    <edit name="share"><divide><name target="pattern">pixelsize</name><name target="font">pixelsize</name></divide></edit>
    <edit name="matrix"><times><name>matrix</name>
      <matrix><name>share</name><double>0</double><double>0</double><name>share</name></matrix></times></edit>
    <edit name="size"><divide><name>size</name><name>share</name></divide></edit>
  </match>
</fontconfig>)";

// The program's own fonts, so that each device writes the same file. Reading them takes a moment: they stay.
// Pango lets one thread at a time use them.
std::mutex fontsInUse;
// Call it with fontsInUse held. The first call builds the map, later ones return the same.
PangoFontMap* Fonts() {
  static PangoFontMap* const fonts = [] {
    FcConfig* config = FcConfigCreate();
    // The rule divides the size asked for by that of the picture: 20 asked of a picture of 100
    // gives a share of 0.2, and the matrix shrinks it by that.
    FcConfigParseAndLoadFromMemory(config, reinterpret_cast<const FcChar8*>(ScaledEmoji), FcTrue);
    // The folder's path becomes part of an XML text, where a bare & would make the whole setting
    // unreadable.
    const std::string cache =
        "<fontconfig><cachedir>" + Text::Replace(Files::Data(), "&", "&amp;") + "/fonts</cachedir></fontconfig>";
    FcConfigParseAndLoadFromMemory(config, reinterpret_cast<const FcChar8*>(cache.c_str()), FcTrue);
    // The configuration began empty, so fonts installed on the device are not found, just those of
    // this folder.
    FcConfigAppFontAddDir(config, reinterpret_cast<const FcChar8*>(FontFolder().c_str()));
    // The FreeType kind is asked for by name because the platform's default map may not be the
    // fontconfig one that the next line casts to.
    PangoFontMap* map = pango_cairo_font_map_new_for_font_type(CAIRO_FONT_TYPE_FT);
    pango_fc_font_map_set_config(PANGO_FC_FONT_MAP(map), config);
    FcConfigDestroy(config);  // the map holds it
    return map;
  }();
  return fonts;
}

}  // namespace

// Draws the steps of one file. The members are built in their order, each from those before it, so
// surface_ must stay ahead of page_, and context_ ahead of layout_.
class PdfPages {
 public:
  // The surface keeps the address of file and appends to it until Finish(), so the string must
  // outlive that call.
  explicit PdfPages(std::string& file)
      : surface_(cairo_pdf_surface_create_for_stream(&PdfPages::Append, &file, KitPdf::Width, KitPdf::Height)),
        page_(cairo_create(surface_.get())),
        context_(pango_font_map_create_context(Fonts())),
        layout_(pango_layout_new(context_.get())) {
    // Lines break the same at each size of a printer's dots.
    cairo_font_options_t* options = cairo_font_options_create();
    cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
    pango_cairo_context_set_font_options(context_.get(), options);
    cairo_font_options_destroy(options);
    // Lines break between words; a word is split only where it is too long for a line of its own.
    pango_layout_set_wrap(layout_.get(), PANGO_WRAP_WORD_CHAR);
  }

  // Steps share their fields: for Blank, size is the width and indent the height; for PlacedLine,
  // indent is where the line starts and size where it ends.
  void Draw(const KitPdf::Step& step) {
    switch (step.kind) {
      case KitPdf::Step::Page: return NewPage();
      case KitPdf::Step::Room: return Need(step.size);
      // A gap doesn't turn the page itself. If it runs past the margin, the next step that calls
      // Need() does.
      case KitPdf::Step::Space: y_ += step.size; return;
      case KitPdf::Step::Words: return DrawText(step.text, step.size, step.bold, step.grey, step.indent);
      case KitPdf::Step::Line: return DrawRule();
      case KitPdf::Step::Image: return DrawPicture(step);
      case KitPdf::Step::Blank: return NewSheet(step.size, step.indent);
      case KitPdf::Step::PlacedWords: return DrawTextAt(step);
      case KitPdf::Step::PlacedLine: return DrawRuleAt(step.indent, step.size, high_ - step.y);
    }
  }
  // Ends the last page, then makes cairo write out the rest. The string is a complete PDF only
  // after this.
  void Finish() {
    cairo_show_page(page_.get());
    cairo_surface_finish(surface_.get());
  }

 private:
  static cairo_status_t Append(void* file, const unsigned char* bytes, unsigned int count) {
    static_cast<std::string*>(file)->append(reinterpret_cast<const char*>(bytes), count);
    return CAIRO_STATUS_SUCCESS;
  }
  void NewPage() {
    cairo_show_page(page_.get());
    y_ = KitPdf::Margin;
  }
  void Need(float height) {
    if (y_ + height > KitPdf::Height - KitPdf::Margin) NewPage();
  }

  void NewSheet(float wide, float high) {
    // A file that begins with a sheet gets no empty page before it. The size must be set before
    // anything is drawn on the new page.
    if (drawn_) cairo_show_page(page_.get());
    cairo_pdf_surface_set_size(surface_.get(), wide, high);
    high_ = high;
  }

  void SetFont(float size, bool bold, float grey) {
    Held<PangoFontDescription, pango_font_description_free> font(pango_font_description_new());
    pango_font_description_set_family(font.get(), "Inter");
    // An absolute size is in the page's own units, which are points. An ordinary one would be
    // scaled by the font map's resolution.
    pango_font_description_set_absolute_size(font.get(), size * PANGO_SCALE);
    if (bold) pango_font_description_set_weight(font.get(), PANGO_WEIGHT_BOLD);
    pango_layout_set_font_description(layout_.get(), font.get());
    cairo_set_source_rgb(page_.get(), grey, grey, grey);
    drawn_ = true;
  }

  void DrawTextAt(const KitPdf::Step& step) {
    SetFont(step.size, step.bold, step.grey);
    // The layout is shared with DrawText(), whose line width would otherwise still apply and break
    // the text.
    pango_layout_set_width(layout_.get(), -1);
    pango_layout_set_text(layout_.get(), step.text.data(), static_cast<int>(step.text.size()));
    // Pango puts the baseline at the current point, so step.y is the height of the baseline above
    // the lower edge.
    cairo_move_to(page_.get(), step.indent, high_ - step.y);
    pango_cairo_show_layout_line(page_.get(), pango_layout_get_line_readonly(layout_.get(), 0));
  }

  void DrawText(const std::string& words, float size, bool bold, float grey, float indent) {
    SetFont(size, bold, grey);
    // Pango counts in 1/1024 of a point. With an indent of 20, the 499 points between the margins
    // leave 479 * 1024 = 490496.
    pango_layout_set_width(layout_.get(), static_cast<int>((TextWidth - indent) * PANGO_SCALE));
    // One paragraph at a time: each has its own direction.
    for (const std::string& paragraph : Text::Split(words, "\n")) {
      pango_layout_set_text(layout_.get(), paragraph.data(), static_cast<int>(paragraph.size()));
      Held<PangoLayoutIter, pango_layout_iter_free> line(pango_layout_get_iter(layout_.get()));
      do {
        // Each line asks for room by itself, so a long paragraph goes on over the page's end.
        Need(size * LineHeight);
        y_ += size * LineHeight;
        PangoRectangle box;
        pango_layout_iter_get_line_extents(line.get(), nullptr, &box);
        // box.x is the free space left of the line; it brings right-to-left lines to the right
        // margin.
        cairo_move_to(page_.get(), KitPdf::Margin + indent + box.x / double{PANGO_SCALE}, y_ - size * Baseline);
        pango_cairo_show_layout_line(page_.get(), pango_layout_iter_get_line_readonly(line.get()));
      } while (pango_layout_iter_next_line(line.get()));
    }
  }

  void DrawRule() {
    Need(10);
    y_ += 6;
    DrawRuleAt(KitPdf::Margin, KitPdf::Width - KitPdf::Margin, y_);
    y_ += 6;
  }
  // Here y counts from the upper edge, as cairo does; Draw() converts the heights of placed rules.
  void DrawRuleAt(float from, float to, float y) {
    cairo_set_source_rgb(page_.get(), 0.8, 0.8, 0.8);
    cairo_set_line_width(page_.get(), 0.5);
    cairo_move_to(page_.get(), from, y);
    cairo_line_to(page_.get(), to, y);
    cairo_stroke(page_.get());
    drawn_ = true;
  }

  void DrawPicture(const KitPdf::Step& step) {
    const auto pixelsWide = static_cast<float>(step.wide), pixelsHigh = static_cast<float>(step.high);
    const float most = KitPdf::Height - 2 * KitPdf::Margin - CaptionRoom;
    // The third limit keeps the height within 842 - 96 - 20 = 726. A picture of 720 by 1280 pixels
    // thus gets at most 408.375 points of width.
    const float wide = std::min({step.size, TextWidth, most * pixelsWide / pixelsHigh});
    const float high = wide * pixelsHigh / pixelsWide;
    // Picture and first caption line ask for their room together, so that a page's end doesn't
    // part them.
    Need(high + CaptionRoom);
    // The JPEG itself goes into the file, so that the surface needs no dots: one stands for all.
    const Surface picture(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 1, 1));
    // Cairo keeps the pointer without copying, so step.text must stay as it is until Finish().
    cairo_surface_set_mime_data(picture.get(), CAIRO_MIME_TYPE_JPEG,
                                reinterpret_cast<const unsigned char*>(step.text.data()), step.text.size(), nullptr,
                                nullptr);
    cairo_save(page_.get());
    cairo_translate(page_.get(), KitPdf::Margin, y_);
    // The surface is one unit wide and high, so the scale is the picture's size in points. The
    // translation comes first, or it would be scaled too.
    cairo_scale(page_.get(), wide, high);
    cairo_set_source_surface(page_.get(), picture.get(), 0, 0);
    cairo_paint(page_.get());
    cairo_restore(page_.get());
    y_ += high;
    drawn_ = true;
    if (!step.caption.empty()) DrawText(step.caption, CaptionSize, false, CaptionGrey, 0);
    y_ += 6;
  }

  Surface surface_;
  Held<cairo_t, cairo_destroy> page_;
  Held<PangoContext, g_object_unref> context_;
  Held<PangoLayout, g_object_unref> layout_;
  float y_ = KitPdf::Margin;  // from the page's upper edge
  float high_ = KitPdf::Height;
  // Whether the file has any drawing yet. It is not reset, so each later sheet ends the page
  // before it, even an empty one.
  bool drawn_ = false;
};

void KitPdf::Text(std::string words, float size, bool bold, float grey, float indent) {
  // Windows line ends become plain ones, at which DrawText() splits.
  std::erase(words, '\r');
  if (words.empty()) return;
  steps_.push_back({.kind = Step::Words,
                    .text = ::Text::Repaired(std::move(words)),
                    .size = size,
                    .bold = bold,
                    .grey = grey,
                    .indent = indent});
}

void KitPdf::TextAt(float x, float y, std::string words, float size, bool bold, float grey) {
  if (words.empty()) return;
  // DrawTextAt() draws the first line of the layout, so line breaks become spaces lest the rest be
  // lost.
  steps_.push_back({.kind = Step::PlacedWords,
                    .text = ::Text::Repaired(::Text::Replace(words, "\n", " ")),
                    .size = size,
                    .bold = bold,
                    .grey = grey,
                    .indent = x,
                    .y = y});
}

void KitPdf::Picture(std::string jpeg, int pixelsWide, int pixelsHigh, float maxWidth, std::string caption) {
  // DrawPicture() divides by both pixel sizes, so zero must not get into a step.
  if (jpeg.empty() || pixelsWide <= 0 || pixelsHigh <= 0) return;
  steps_.push_back({.kind = Step::Image,
                    .text = std::move(jpeg),
                    .size = maxWidth,
                    .wide = pixelsWide,
                    .high = pixelsHigh,
                    .caption = std::move(caption)});
}

// A JPEG is a row of segments; the one that begins the picture says how large it is.
std::pair<int, int> KitPdf::SizeOf(std::string_view jpeg) {
  const auto number = [&](size_t at) {
    return static_cast<uint8_t>(jpeg[at]) << 8 | static_cast<uint8_t>(jpeg[at + 1]);
  };
  // The first segment follows the two bytes that open the file. The limit keeps the reads below,
  // up to at + 8, within the data.
  for (size_t at = 2; at + 9 < jpeg.size() && number(at) >= 0xFF00;) {
    const int kind = number(at) & 0xFF;
    const bool begins = kind >= 0xC0 && kind <= 0xCF && kind != 0xC4 && kind != 0xC8 && kind != 0xCC;
    // The height is stored before the width: FF C0 00 11 08 02 D0 05 00 gives 1280 by 720.
    if (begins) return {number(at + 7), number(at + 5)};
    // The stored length counts its own two bytes but not the marker's: 16 moves on by 18.
    at += 2 + static_cast<size_t>(number(at + 2));
  }
  return {0, 0};
}

std::string KitPdf::Bytes() const {
  std::string file;
  // Taken before PdfPages asks for the fonts and, being declared earlier, released after its
  // layout is gone.
  std::lock_guard one(fontsInUse);
  PdfPages pages(file);
  for (const Step& step : steps_) pages.Draw(step);
  pages.Finish();
  return file;
}

Task<std::string> KitPdf::Write(KitPdf pdf) {
  // The shared pointer lets the job be copied without copying the pictures in it.
  co_return co_await Workers::Run([pdf = std::make_shared<KitPdf>(std::move(pdf))] { return pdf->Bytes(); });
}

}  // namespace Quelt::Creator
