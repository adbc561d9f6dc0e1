#include "platform/picture_lines.h"

#include <map>

#include <QListWidget>
#include <QPainter>
#include <QStyledItemDelegate>

#include "platform/screen_text.h"

namespace korvane {
namespace {

constexpr int noteRole = Qt::UserRole;
constexpr int margin = 4, noteWidth = 54, lineHeight = listPictureSide + 2;

class LinePainter : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override {
        return {noteWidth, lineHeight};
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& line) const override {
        const bool selected = option.state.testFlag(QStyle::State_Selected);
        const QColor ink =
            option.palette.color(selected ? QPalette::HighlightedText : QPalette::Text);
        painter->save();
        if (selected) painter->fillRect(option.rect, option.palette.highlight());

        QRect rest = option.rect.adjusted(margin, 0, -margin, 0);
        painter->drawImage(rest.left(), rest.top() + (rest.height() - listPictureSide) / 2,
                           line.data(Qt::DecorationRole).value<QImage>());
        rest.setLeft(rest.left() + listPictureSide + margin);

        if (const QString note = line.data(noteRole).toString(); !note.isEmpty()) {
            painter->setPen(selected ? ink : Qt::blue);
            painter->drawText(QRect(rest.topLeft(), QSize(noteWidth, rest.height())),
                              Qt::AlignRight | Qt::AlignVCenter, note);
            rest.setLeft(rest.left() + noteWidth + 2 * margin);
        }
        painter->setPen(ink);
        painter->drawText(
            rest, Qt::AlignLeft | Qt::AlignVCenter,
            option.fontMetrics.elidedText(line.data().toString(), Qt::ElideMiddle, rest.width()));
        painter->restore();
    }
};

QImage imageOf(std::span<const uint32_t> pixels) {
    if (pixels.size() != size_t(listPictureSide) * listPictureSide) return {};
    return QImage(reinterpret_cast<const uchar*>(pixels.data()), listPictureSide, listPictureSide,
                  QImage::Format_ARGB32)
        .copy();
}

} // namespace

void fillWithPictureLines(QListWidget& list, const std::vector<ListLine>& lines) {
    if (!dynamic_cast<LinePainter*>(list.itemDelegate()))
        list.setItemDelegate(new LinePainter(&list));
    list.clear();
    std::map<const uint32_t*, QImage> images; // many lines share few pictures
    for (const ListLine& line : lines) {
        QImage& image = images[line.picture.data()];
        if (image.isNull()) image = imageOf(line.picture);
        auto* item = new QListWidgetItem(screenText(line.text));
        item->setData(Qt::DecorationRole, image);
        item->setData(noteRole, screenText(line.note));
        item->setData(folderRole, line.isFolder);
        list.addItem(item);
    }
    list.scrollToTop();
}

} // namespace korvane
