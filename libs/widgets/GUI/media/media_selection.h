#pragma once

#include <QImage>
#include <QListView>
#include <memory>
#include <variant>
#include <vector>

namespace gui {

// A picture to choose: a file, or one in memory where the path is empty.
class GUIIKPhoto {
public:
    GUIIKPhoto(const QString& path, const QString& ownKey, const QString& ownTitle,
               const QString& ownSubtitle);

    const QString& imagePath() const { return mImagePath; }
    void setImagePath(const QString& path);  // drops the picture in memory
    const QImage& image() const { return mImage; }
    void setImage(const QImage& image);

    const QString& imageUID() const { return mGuid; }  // new with each picture or path
    std::variant<QString, QImage> imageRepresentation() const;

    QString key;  // the owner's
    QString title;
    QString subtitle;

private:
    QString mImagePath;
    QImage mImage;
    QString mGuid;
};

class GUIMediaSelectionProtocol {
public:
    virtual ~GUIMediaSelectionProtocol() = default;
    virtual void mediaSelected(const GUIIKPhoto& photo) = 0;
};

// Shows photos as tiles, and decodes only those in view. One that can't be read has an empty tile.
class GUIMediaSelectionViewController : public QListView {
public:
    using Photos_t = std::vector<std::shared_ptr<GUIIKPhoto>>;

    GUIMediaSelectionViewController(Photos_t photos, GUIMediaSelectionProtocol& delegate,
                                    QWidget* parent = nullptr);

    int numberOfItemsInImageBrowser() const { return static_cast<int>(mPhotos.size()); }
    const GUIIKPhoto* itemAtIndex(std::size_t index) const;  // null beyond the last

private:
    const Photos_t mPhotos;
};

}  // namespace gui
