// Pictures, drawing and questions in a process of their own, which begins without Qt's application.
#include <gmock/gmock.h>

#include "GDI/images/image.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using testing::MatchesRegex;

class GraphicsVerbs : public TestFolder_t {
protected:
    // The commands need the path as narrow text, while Saved loads the same file directly in the
    // test. What a command wrote is thus checked from outside the probe.
    std::string Path(const std::wstring& name) const { return Narrow(mFolder + name); }
    gdi::CoreGraphicsImage_t Saved(const std::wstring& name) const { return {mFolder + name, 0}; }
};

TEST_F(GraphicsVerbs, DrawSaveAndConvert) {
    EXPECT_EQ("ok\nok\nok\n", ProbeAnswers({"draw begin 40 20", "draw call Clear 800a141e",
                                            "draw save " + Path(L"a")}));
    // The pixels hold colours multiplied by their alpha. For 800a141e the alpha is 0x80, about one
    // half, so 0a, 14 and 1e become 05, 0A and 0F.
    EXPECT_THAT(Saved(L"a").Picture()->Pixels(), testing::Each(0x80050A0Fu));

    // A picture of 40 by 20 with the maximum 10 becomes 10 by 5. The crop starts at 0.5 and is 2
    // wide, so it touches the columns 0, 1 and 2 and yields a width of 3. Four zero bytes hold no
    // picture and leave the size at 0.
    EXPECT_EQ("10\t5\n3\t2\nend\t0\t0\n",
              ProbeAnswers({"picture convert " + Path(L"a") + " " + Path(L"b.jpg") + " 10",
                            "picture convert " + Path(L"a") + " " + Path(L"c.png") + " 0 0.5,0,2,2",
                            "picture read 00000000"}));
    // The inner call's answer becomes the argument of the outer one, so the picture makes a round
    // trip through its stream form and must come back with the same size.
    EXPECT_EQ("end\t10\t5\n",
              ProbeAnswers({"picture read " + ProbeAnswers({"picture write " + Path(L"b.jpg")})}));
}

TEST_F(GraphicsVerbs, MeasureAndPlaceBubbles) {
    // The same bubble is drawn twice. The second finds the first one's place taken and moves from
    // x 104 to about 143, which shows that the drawing remembers its bubbles between commands.
    const std::string bubble = "draw call DrawBubble 100,200 50,10 0,0,500,500 0 5";
    // A pattern is used since the last digits of text measures may vary; the y of the second
    // bubble may come out as 195 or just below.
    EXPECT_THAT(
        ProbeAnswers({"draw begin 500 500", "draw call SetFont 'DejaVu Sans' 12",
                      "draw call MeasureString YBby", "draw call GetFontHeight", bubble, bubble}),
        MatchesRegex("ok\nok\n30\\.2[78][0-9]*\t13\\.96875\n13\n104\t166\t50\t10\n"
                     "143\\.0[23][0-9]*\t(195|194\\.9999)[.0-9]*\t50\t10\n"));
}

TEST_F(GraphicsVerbs, TheSheetIsDrawn) {
    EXPECT_EQ("ok\n", ProbeAnswers({"draw sheet " + Path(L"sheet.png")}));
    EXPECT_GT(Saved(L"sheet.png").Height(), 500u);
}

TEST_F(GraphicsVerbs, CustomSymbolsAreFoundAndExchanged) {
    const std::string answer = ProbeAnswers({"picture symbols"});
    // The first line of the answer is the folder itself, without its line end, and is used to
    // build the file names below.
    const std::string folder = answer.substr(0, answer.find('\n'));
    std::vector<std::string> commands{"draw begin 8 4"};
    // A file's number plus 500 gives its symbol: 3 becomes 503 and 12 becomes 512. Two files with
    // the number 3 make one symbol, while 64 and 7a do not appear in the expected list.
    for (const char* name : {"3.png", "3.jpg", "12.bmp", "64.png", "7a.png"}) {
        commands.push_back("draw save '" + folder + name + "'");
    }
    ProbeAnswers(commands);
    // Symbol 510 has no file at first and answers with a picture of 16 by 16. After the exchange
    // 510 is listed in place of 512.
    EXPECT_EQ(folder + "\n503\t266\n512\t267\n267\t8\t4\n141\t16\t16\nok\n" + folder +
                  "\n503\t266\n510\t267\n",
              ProbeAnswers({"picture symbols", "picture symbol 512 " + Path(L"a.png"),
                            "picture symbol 510 " + Path(L"b.png"), "picture exchange 510 512",
                            "picture symbols"}));
    // The file was written before the exchange, so it has the height of the drawing made above.
    EXPECT_EQ(4u, Saved(L"a.png").Height());
}

TEST_F(GraphicsVerbs, WithoutAWindowTheFirstButtonAnswers) {
    // The second command fails, yet its error arrives as a line of the answer after the first
    // one's result.
    EXPECT_THAT(ProbeAnswers({"control ask 36 Sure?", "control ask 2 Sure?"}),
                MatchesRegex("6\nerror\t.*OutOfRange_t.*"));
}

}  // namespace
