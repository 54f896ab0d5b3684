#include "AFX/formatted_field.h"
#include "support/control_test.h"

namespace {

using afx::Value_t;

// The tests' user lives where distances are in feet and miles.
using Formatters = ControlTest;

TEST_F(Formatters, Longitudes) {
    afx::AFXLongitudeFormatter formatter;
    EXPECT_EQ("W122.5000", formatter.stringForObjectValue(-122.5));
    EXPECT_EQ("E0.0000", formatter.stringForObjectValue(0));
    const std::pair<const char*, Value_t> cases[] = {
        {"-122.5", -122.5}, {"122.5.1", 122.5}, {"E8.25", 8.25}, {"w8.25", -8.25},
        {"N8", {}},         {".5", {}},         {"Wnan", 0},     {"1e999", {}}};
    for (const auto& [text, value] : cases) {
        EXPECT_EQ(value, formatter.getObjectValue(text)) << text;
    }
    formatter.minimum = 5;
    EXPECT_EQ(0, formatter.getObjectValue(""));
    EXPECT_EQ(5, formatter.getObjectValue("N8"));
}

TEST_F(Formatters, NumbersStayWithinTheirLimits) {
    afx::AFXIntegerFormatter integer;
    EXPECT_EQ("07", integer.stringForObjectValue(7.9));
    EXPECT_EQ("-5", integer.stringForObjectValue(-5));
    EXPECT_EQ(2147483647, integer.getObjectValue(QString(400, '9')));
    EXPECT_EQ(-2147483648.0, integer.getObjectValue("-99999999999.5"));

    afx::AFXDistanceFormatterGeo geo;
    geo.minimum = 0;
    geo.maximum = 100;
    EXPECT_EQ(100, geo.getObjectValue("150"));
    EXPECT_EQ(0, geo.getObjectValue("-3"));
}

TEST_F(Formatters, QuantitiesAreInTheUsersUnits) {
    afx::AFXDistanceFormatter distance;
    EXPECT_EQ("2.00 mi", distance.stringForObjectValue(3218.688));
    EXPECT_NEAR(1609.344, *distance.getObjectValue("1"), 0.01);
    distance.setUnitSizePreference(afx::AFXDistanceFormatter::Minor);
    EXPECT_EQ("10.00 ft", distance.stringForObjectValue(3.048));
    distance.setUnitSizePreference(7);
    EXPECT_EQ("", distance.stringForObjectValue(1));

    afx::AFXSpeedFormatter speed;
    EXPECT_EQ("30.0 mph", speed.stringForObjectValue(*speed.getObjectValue("30")));

    afx::AFXElevationFormatter elevation;
    EXPECT_EQ("1000 ft", elevation.stringForObjectValue(304.8));
    EXPECT_EQ("304.8", elevation.editingStringForObjectValue(304.8));
    EXPECT_EQ(std::nullopt, elevation.getObjectValue("12 ft"));
}

TEST_F(Formatters, NumbersAreTypedAsTheUsersCountryWritesThem) {
    const struct {
        const char* locale;
        const char* typed;
        const char* number;
    } cases[] = {{"de_DE", "3,5", "3.5"},          {"de_DE", "1.234,5", "1234.5"},
                 {"de_DE", "1,234.5", "1234.5"},   {"de_DE", "0.75", "0.75"},
                 {"en_US", "1,234.5", "1234.5"},   {"en_US", "12,345", "12345"},
                 {"en_US", "\u22121.25", "-1.25"}, {"de_DE", "\u22121,25", "-1.25"}};
    const QLocale before;
    for (const auto& [locale, typed, number] : cases) {
        QLocale::setDefault(QLocale(locale));
        QString text = typed;
        afx::AFXDistanceFormatterGeo().isPartialStringValid(text);
        EXPECT_EQ(number, text) << locale << " " << typed;
    }
    QLocale::setDefault(QLocale("de_DE"));
    QString elevation = "812,5";  // this one takes any character
    EXPECT_TRUE(afx::AFXElevationFormatter().isPartialStringValid(elevation));
    EXPECT_EQ("812.5", elevation);
    QLocale::setDefault(before);
}

TEST_F(Formatters, AFieldKeepsItsValueWhenATextIsNone) {
    afx::FormattedField_t field(std::make_unique<afx::AFXElevationFormatter>());
    field.setObjectValue(812);
    Show(field);
    for (const auto& [typed, value] :
         {std::pair("812 m", Value_t(812)), {"900", Value_t(900)}, {"", Value_t()}}) {
        field.selectAll();
        Press(field, Qt::Key_Delete);
        Type(field, typed);
        Press(field, Qt::Key_Return);
        EXPECT_EQ(value, field.objectValue()) << typed;
    }
}

TEST_F(Formatters, AFieldTakesNoNumberWithTwoDecimalSigns) {
    const QLocale before;
    QLocale::setDefault(QLocale("de_DE"));
    afx::FormattedField_t field(std::make_unique<afx::AFXDistanceFormatterGeo>());
    Show(field);
    for (const auto& [typed, value] : {std::pair("3,5", 3.5), {"1,234.5", 3.5}, {"4.5", 4.5}}) {
        field.selectAll();
        Press(field, Qt::Key_Delete);
        Type(field, typed);
        Press(field, Qt::Key_Return);
        EXPECT_EQ(value, field.objectValue()) << typed;
    }
    QLocale::setDefault(before);
}

TEST_F(Formatters, AFieldFiltersKeysAndReadsInTheUnitThatItShowed) {
    afx::FormattedField_t field(std::make_unique<afx::AFXDistanceFormatter>());
    field.setObjectValue(3.0481);
    EXPECT_EQ("10.00 ft", field.text());
    Show(field);
    EXPECT_EQ("10.00", field.text());
    Press(field, Qt::Key_Return);
    EXPECT_EQ(3.0481, field.objectValue());
    field.selectAll();
    Type(field, "-10a0");
    EXPECT_EQ("100", field.text());
    field.clearFocus();
    EXPECT_NEAR(30.48, *field.objectValue(), 1e-3);
    EXPECT_EQ("100.00 ft", field.text());
}

}  // namespace
