// The widgets of dialogs that Qt does not have as they are needed here.
#pragma once

#include <functional>

#include <QElapsedTimer>
#include <QLabel>
#include <QListWidget>
#include <QSlider>
#include <QSpinBox>

namespace korvane {

constexpr const char* lineEdit = "edit"; // a property of dialogs that have one

void widen(QLabel& label); // so that its text wraps only where a line grows too long

QString withoutPoint(const QString& number);

// It takes the width that it gets, whatever its text.
class LineLabel : public QLabel {
public:
    LineLabel() { setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); }

protected:
    void paintEvent(QPaintEvent*) override;
};

// At first the keyboard stands on the first line without selecting it, and no key would lead there.
class DialogList : public QListWidget {
protected:
    void keyPressEvent(QKeyEvent* event) override;

    // "dun" means the scene "dungeon", also when a folder of that name stands before it.
    void keyboardSearch(const QString& letters) override;

private:
    bool passToEdit(QKeyEvent& event) const;

    QString typed_;
    QElapsedTimer sinceLetter_;
};

class ValueSlider : public QSlider {
public:
    // The two side by side, for the layout.
    QWidget* joinWithValue();

protected:
    // Comes also while the signals are blocked.
    void sliderChange(SliderChange change) override;

private:
    QLabel* shown_ = nullptr;
};

class DialogPicture : public QLabel {
public:
    std::function<void()> clicked;
    int clickedPixel = 0;

protected:
    void mousePressEvent(QMouseEvent* event) override;
};

class ColourBar : public QWidget {
public:
    ColourBar() { setFixedHeight(28); }

    void setColour(QRgb colour);

protected:
    void paintEvent(QPaintEvent*) override;

private:
    QRgb colour_ = 0;
};

// The range is that of the arrows alone.
class DialogNumber : public QSpinBox {
public:
    DialogNumber();

    int minimum = 0, maximum = 0;

    void stepBy(int steps) override;

    // A point is shown and nothing after it, or 4.5 would become 45.
    QValidator::State validate(QString& text, int& at) const override;
    int valueFromText(const QString& text) const override;
    QSize sizeHint() const override { return {90, QSpinBox::sizeHint().height()}; }
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    StepEnabled stepEnabled() const override;
};

} // namespace korvane
