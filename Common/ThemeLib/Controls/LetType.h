// Combo boxes into which people can type.
#pragma once

class QComboBox;

// The text stays as it is typed. Qt would complete it, and turn it into an entry that differs only in letter case: that
// is another folder, another name, another format of dates.
void LetType(QComboBox& list);
