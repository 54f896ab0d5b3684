/*
 * Shows photos in a grid and tells a delegate which one was selected. When a tile is painted,
 * Tile_t asks PhotoModel_t for the picture, which comes from QPixmapCache or is decoded there and
 * then; the layout needs only the size hint, so photos out of view aren't decoded. The cache key
 * is the photo's imageUID, renewed by setImagePath and setImage, so a changed photo is decoded
 * again at its next painting.
 */
#include "GUI/media/media_selection.h"

#include <QPainter>
#include <QPixmapCache>
#include <QStyledItemDelegate>
#include <algorithm>

#include "GUI/additions/painting.h"
#include "GUI/image_additions.h"
#include "WIN/system_info.h"

namespace gui {

namespace {

constexpr QSize cThumbnailSize(96, 72);
constexpr int cTileMargin = 6;
constexpr int cCacheKilobytes = 64 * 1024;  // the tiles that a large screen shows at once

// Load is given the longer side of the tile, 192 for one of 192 by 144. Where it throws
// InvalidImage_t, the null image leaves the tile transparent.
QImage Decoded(const GUIIKPhoto& photo, const QSize& largest) {
    const std::variant<QString, QImage> source = photo.imageRepresentation();
    if (const auto* image = std::get_if<QImage>(&source)) {
        return *image;
    }
    gdi::CoreGraphicsImage_t thumbnail;
    try {
        thumbnail.Load(std::get<QString>(source).toStdWString(),
                       std::max(largest.width(), largest.height()));
    } catch (const gdi::InvalidImage_t&) {
        return {};
    }
    return imageFromCGImageRef(thumbnail.Picture());
}

QPixmap Thumbnail(const GUIIKPhoto& photo, double scale) {
    QPixmap tile;
    if (QPixmapCache::find(photo.imageUID(), &tile)) {
        return tile;
    }
    tile = QPixmap(cThumbnailSize * scale);
    tile.fill(Qt::transparent);
    const QImage picture = Decoded(photo, tile.size());
    // Keeps the proportions and centres the result: in a tile of 96 by 72, a square picture
    // becomes 72 by 72 and starts at x 12.
    QRect place({}, picture.size().scaled(tile.size(), Qt::KeepAspectRatio));
    place.moveCenter(tile.rect().center());
    QPainter painter(&tile);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(place, picture);
    painter.end();
    // Set only after painting, which counted in physical pixels; a ratio set earlier would scale
    // the coordinates above.
    tile.setDevicePixelRatio(scale);
    // An empty tile is cached as well, so an unreadable file isn't tried again at each painting.
    QPixmapCache::insert(photo.imageUID(), tile);
    return tile;
}

// A title has about as much room in every font size.
QSize TileSize(int lineHeight) {
    constexpr int cWidthInLines = 5;
    return {std::max(cThumbnailSize.width(), cWidthInLines * lineHeight) + 2 * cTileMargin,
            cThumbnailSize.height() + cTileMargin + 2 * lineHeight};
}

class PhotoModel_t : public QAbstractListModel {
public:
    explicit PhotoModel_t(GUIMediaSelectionViewController& view)
        : QAbstractListModel(&view), mView(view) {}

    int rowCount(const QModelIndex& parent) const override {
        return parent.isValid() ? 0 : mView.numberOfItemsInImageBrowser();
    }

    QVariant data(const QModelIndex& index, int role) const override {
        // An invalid index has row -1, which becomes a huge number here and so gives null.
        const GUIIKPhoto* photo = mView.itemAtIndex(static_cast<std::size_t>(index.row()));
        if (photo == nullptr) {
            return {};
        }
        switch (role) {
            case Qt::DisplayRole:
                return QString(photo->title + '\n' + photo->subtitle);
            case Qt::DecorationRole:
                return Thumbnail(*photo, mView.devicePixelRatio());
            case Qt::SizeHintRole:  // so that the layout asks for no picture
                return TileSize(mView.fontMetrics().lineSpacing());
            default:
                return {};
        }
    }

private:
    const GUIMediaSelectionViewController& mView;
};

// Paints the picture over the title and the subtitle. Qt would shorten these as one text, and lose
// the subtitle where the title has characters from another font.
class Tile_t : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override {
        QStyleOptionViewItem tile = option;
        tile.showDecorationSelected = true;
        const QStyle& style = *option.widget->style();
        style.drawPrimitive(QStyle::PE_PanelItemViewItem, &tile, painter, option.widget);
        PaintFocus(*painter, option);

        QRect frame = option.rect.adjusted(cTileMargin, cTileMargin / 2, -cTileMargin, 0);
        const QRect picture = QStyle::alignedRect(option.direction, Qt::AlignHCenter | Qt::AlignTop,
                                                  cThumbnailSize, frame);
        painter->drawPixmap(picture, index.data(Qt::DecorationRole).value<QPixmap>());

        painter->save();
        painter->setFont(option.font);
        painter->setLayoutDirection(Qt::LayoutDirectionAuto);  // that of each text
        painter->setPen(TextColor(option));
        frame.setTop(picture.bottom() + 1);
        for (const QString& line : index.data().toString().split('\n')) {
            painter->drawText(
                frame, Qt::AlignHCenter | Qt::TextDontClip,
                option.fontMetrics.elidedText(line, option.textElideMode, frame.width()));
            frame.translate(0, option.fontMetrics.lineSpacing());
        }
        painter->restore();
    }
};

}  // namespace

GUIIKPhoto::GUIIKPhoto(const QString& path, const QString& ownKey, const QString& ownTitle,
                       const QString& ownSubtitle)
    : key(ownKey), title(ownTitle), subtitle(ownSubtitle) {
    setImagePath(path);
}

void GUIIKPhoto::setImagePath(const QString& path) {
    mImagePath = path;
    setImage({});
}

// The path is left as it is, and imageRepresentation prefers it; clear the path first for this
// image to show.
void GUIIKPhoto::setImage(const QImage& image) {
    mImage = image;
    mGuid = QString::fromStdString(win::CreateGUID());
}

std::variant<QString, QImage> GUIIKPhoto::imageRepresentation() const {
    if (mImagePath.isEmpty()) {
        return mImage;
    }
    return mImagePath;
}

GUIMediaSelectionViewController::GUIMediaSelectionViewController(
    Photos_t photos, GUIMediaSelectionProtocol& delegate, QWidget* parent)
    : QListView(parent), mPhotos(std::move(photos)) {
    setViewMode(IconMode);
    setMovement(Static);
    setResizeMode(Adjust);
    setUniformItemSizes(true);
    setItemDelegate(new Tile_t(this));
    setModel(new PhotoModel_t(*this));
    // The cache is shared by the whole application, so its limit is only raised here. A tile takes
    // 96 * 72 * 4 bytes, or 27 KB, at scale 1 and 108 KB at scale 2, of which 64 MB holds about
    // 600.
    QPixmapCache::setCacheLimit(std::max(QPixmapCache::cacheLimit(), cCacheKilobytes));
    // Must follow setModel, which creates a new selection model. The delegate is held by reference
    // and has to outlive the view; a cleared selection isn't reported.
    connect(selectionModel(), &QItemSelectionModel::selectionChanged, this, [this, &delegate] {
        if (const QModelIndexList selected = selectedIndexes(); !selected.isEmpty()) {
            delegate.mediaSelected(*mPhotos[static_cast<std::size_t>(selected.first().row())]);
        }
    });
}

const GUIIKPhoto* GUIMediaSelectionViewController::itemAtIndex(std::size_t index) const {
    return index < mPhotos.size() ? mPhotos[index].get() : nullptr;
}

}  // namespace gui
