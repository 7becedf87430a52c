#include "Common/Metadata/AssignedPaths.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(AssignedPaths, ComeFromTextsAndFromTrees)
{
    const std::pair<QString, QStringList> cases[] = {
        {u"People:Family,Places"_s, {u"People:Family"_s, u"Places"_s}},
        {u"<Categories><Category Assigned=\"0\">People<Category Assigned=\"1\">Family</Category></Category>"
         "<Category Assigned=\"1\">A &amp; B: C<Category Assigned=\"1\">D</Category></Category></Categories>"_s,
            {u"People:Family"_s, u"A & B\\: C"_s, u"A & B\\: C:D"_s}},
        {u"<Collections><Collection Assigned=\" 1\">Best</Collection><Collection Assigned=\"1\"/></Collections>"_s, {}},
        {u"<Collections><Collection Assigned=\"1\">Best</Collection>"_s, {}}, // cut off
        {u"<?xml version=\"1.0\"?><!DOCTYPE a [<!ENTITY b SYSTEM \"file:///etc/hostname\">]>"
         "<Collections><Collection Assigned=\"1\">&b;</Collection></Collections>"_s,
            {}},
    };
    for (const auto& [text, paths] : cases)
        EXPECT_EQ(ReadAssignedPaths(text), paths) << text.toStdString();
}
