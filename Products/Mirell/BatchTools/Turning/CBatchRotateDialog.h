// CBatchRotateDialog: a person chooses how pictures are turned, for all of them or one by one, and sees it.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/BatchTools/Files/CPictureStepper.h"
#include "Products/Mirell/BatchTools/Turning/CBatchRotate.h"

class QButtonGroup;
class QCheckBox;

class CBatchRotateDialog : public CMirellDialog {
    Q_OBJECT

public:
    CBatchRotateDialog(QWidget* owner, CBatchRotate& turning, const CDirRefTable& pictures);

private:
    QLayout* MakeChoices();
    [[nodiscard]] CBatchRotate::RotateFile& Choice();
    void ShowChoice();
    void ShowPreview();
    void ShowOptions();

    CBatchRotate& m_turning;
    CBatchRotate::RotateFile m_ownOfFirst; // while one choice is for all
    CPictureStepper* m_stepper;
    CPicturePreview* m_preview;
    QButtonGroup* m_operations;
    QCheckBox *m_forAll, *m_allPages;
    QPushButton* m_start;
    orv::CDIBPtr m_picture;
};
