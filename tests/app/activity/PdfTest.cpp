// Pages that people take home.
#include "app/activity/pdf/KitPdf.h"
#include "base/Command.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "engine/files/Pixels.h"

using Quelt::Creator::KitPdf;

namespace {

// Builds small documents with KitPdf and has outside tools read them back: pdftotext for the
// words, pdffonts for the fonts, pdfinfo for page counts and sizes. The tests pass Bytes() to Ask,
// which writes them to one path in the temporary folder, replacing what was there, and returns
// what the tool printed.
bool Has(const std::string& text, std::string_view part) { return text.find(part) != std::string::npos; }

struct PdfTest : testing::Test {
  std::string Ask(std::vector<std::string> command, const std::string& file) {
    const std::string path = Files::Temporary() + "/pages.pdf";
    Files::Write(path, file);
    command.push_back(path);
    // pdftotext takes its output after the input, and a dash means standard output; without it the
    // words would land in a text file.
    if (command[0] == "pdftotext") command.push_back("-");
    return RunCommand(command, 20);
  }
};

}  // namespace

TEST_F(PdfTest, WordsOfEveryScriptCanBeReadInIt) {
  KitPdf pdf;
  pdf.Text("Œuvre (one)\r\n\r\nمفتاح الباب", 12, KitPdf::Bold);
  pdf.Text("线索在书里 Ключ", 10);
  pdf.Text("", 10);
  const std::string file = pdf.Bytes();
  const std::string words = Ask({"pdftotext"}, file);
  for (const char* part : {"Œuvre (one)", "线索在书里", "Ключ", "مفتاح"}) EXPECT_TRUE(Has(words, part)) << words;
  const std::string fonts = Ask({"pdffonts"}, file);
  EXPECT_TRUE(Has(fonts, "Inter")) << fonts;
  // pdffonts prints yes or no in padded columns, and the blanks keep this from matching inside a
  // font name.
  EXPECT_FALSE(Has(fonts, " no  ")) << fonts;  // each is in the file
}

TEST_F(PdfTest, PagesBreakWhereTheyAreFullAndPicturesStayAsTheyAre) {
  Pixels dots{64, 128};
  const std::vector<uint8_t> coded = dots.EncodeJpeg(80);
  const std::string jpeg(coded.begin(), coded.end());
  KitPdf pdf;
  EXPECT_TRUE(Has(Ask({"pdfinfo"}, pdf.Bytes()), "Pages:           1\n"));
  pdf.Picture(jpeg, 64, 128, 2000, "Higher than a page");
  // The picture takes page 1, 55 lines fill page 2, and the 56th makes page 3.
  for (int i = 0; i < 56; ++i) pdf.Text("A line", 10);  // of which 55 fit
  pdf.Rule();
  const std::string file = pdf.Bytes();
  EXPECT_TRUE(Has(file, jpeg));
  const std::string about = Ask({"pdfinfo"}, file);
  EXPECT_TRUE(Has(about, "Pages:           3\n")) << about;
  EXPECT_TRUE(Has(about, "A4")) << about;
}

TEST_F(PdfTest, TablesHavePagesAndPlacesOfTheirOwn) {
  KitPdf pdf;
  for (const char* name : {"سلمى", "Ada"}) {
    pdf.Sheet(842, 595);
    pdf.TextAt(400, 500, "Worn", 8, KitPdf::Bold);
    pdf.TextAt(36, 500, name, 8);
    pdf.RuleAt(36, 806, 495);
  }
  const std::string about = Ask({"pdfinfo"}, pdf.Bytes()), words = Ask({"pdftotext", "-layout"}, pdf.Bytes());
  EXPECT_TRUE(Has(about, "Pages:           2\n") && Has(about, "842 x 595")) << about;
  EXPECT_TRUE(Has(words, "سل")) << words;
  // The heading is drawn before the name, but -layout goes by place: x 36 comes before x 400.
  EXPECT_LT(words.find("Ada"), words.rfind("Worn")) << words;
}
