<?xml version="1.0" encoding="UTF-8"?>
<!-- A dark wall: all pictures in rows of one height, from edge to edge. -->
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
<xsl:import href="page.xsl"/>
<xsl:param name="ThumbnailPageStartItem"/>
<xsl:variable name="sheet" select="/Doc/ThumbnailPages/Page[number($ThumbnailPageStartItem)]"/>
<xsl:variable name="prefix" select="$sheet/ThumbnailPagePathPrefix"/>

<xsl:template match="/">
  <html lang="{$words/Language}">
    <xsl:call-template name="head"/>
    <body>
      <xsl:call-template name="header"/>
      <main>
        <ul class="wall">
          <xsl:for-each select="$sheet/Item">
            <li id="p{CurrentImagePageNumber}" style="--r:{ThumbnailWidth div ThumbnailHeight}">
              <a href="{$prefix}{ImagePagePath}">
                <xsl:call-template name="thumbnail"/>
                <xsl:if test="ThumbnailTags/*[not(self::Rating)] or ThumbnailTags/Rating/Iterator"><span class="label"><xsl:call-template name="label"/></span></xsl:if>
              </a>
            </li>
          </xsl:for-each>
        </ul>
      </main>
      <xsl:call-template name="footer"/>
    </body>
  </html>
</xsl:template>

<!-- Within a link there are no paragraphs: the same as "tags" on one line. -->
<xsl:template name="label">
  <xsl:for-each select="ThumbnailTags/*[not(self::Rating)]"><span dir="auto"><xsl:value-of select="Value"/></span></xsl:for-each>
  <xsl:if test="ThumbnailTags/Rating/Iterator">
    <span class="stars" role="img" aria-label="{count(ThumbnailTags/Rating/Iterator)} / 5"><xsl:for-each select="ThumbnailTags/Rating/Iterator">★</xsl:for-each></span>
  </xsl:if>
</xsl:template>
</xsl:stylesheet>
