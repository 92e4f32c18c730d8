<?xml version="1.0" encoding="UTF-8"?>
<!-- Shows the server's status page to people. The server sends this file with it. -->
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
<xsl:output method="html" encoding="UTF-8" doctype-system="about:legacy-compat"/>

<xsl:template match="/server_status">
  <html>
    <head>
      <title>Lighting server</title>
      <meta name="viewport" content="width=device-width"/>
      <meta http-equiv="refresh" content="30"/>
      <style>
        body { font: 15px/1.5 sans-serif; color: #222; max-width: 70em; margin: 2em auto; padding: 0 1em }
        h1 { font-size: 1.6em } h2 { font-size: 1.15em; margin: 2em 0 .5em }
        table { border-collapse: collapse; width: 100% }
        th { text-align: left; font-weight: normal; color: #666 }
        th, td { padding: .3em 1em .3em 0; border-bottom: 1px solid #ddd }
        h2, td.file { overflow-wrap: anywhere; min-width: 6em }
        td.number, td.time, th.number { text-align: right }
        td.number, td.action, td.finished, td.failed, td.canceled { white-space: nowrap }
        td.action { text-align: right }
        a { color: #b02a1a } .failed, .lost { color: #b02a1a } .canceled { color: #96690a } .none { color: #666 }
      </style>
    </head>
    <body>
      <h1>Lighting server</h1>
      <xsl:apply-templates select="currenttask"/>
      <xsl:if test="not(currenttask)"><p class="none">No level is being lit.</p></xsl:if>

      <h2>Clients</h2>
      <xsl:if test="not(client[@status != 'lost'])"><p class="none">No client is connected.</p></xsl:if>
      <xsl:if test="client">
        <table>
          <tr>
            <th>Machine</th><th>Address</th><th class="number">MHz</th><th class="number">Cell</th>
            <th class="number">Energy</th><th class="number">Time</th><th/>
          </tr>
          <xsl:for-each select="client">
            <tr>
              <td><xsl:value-of select="name"/></td>
              <td><xsl:value-of select="ip"/></td>
              <td class="number"><xsl:value-of select="speed"/></td>
              <td class="number {@status}">
                <xsl:value-of select="cell"/><xsl:if test="not(cell)"><xsl:value-of select="@status"/></xsl:if>
              </td>
              <td class="number"><xsl:value-of select="energy"/></td>
              <td class="time"><xsl:value-of select="rendertime"/><xsl:value-of select="losttime"/></td>
              <td class="action"><a href="{dropURI}">Drop</a></td>
            </tr>
          </xsl:for-each>
        </table>
      </xsl:if>

      <xsl:if test="pendingtask">
        <h2>Waiting</h2>
        <table>
          <tr><th>Level</th><th>From</th><th class="number">Size</th><th/></tr>
          <xsl:for-each select="pendingtask">
            <tr>
              <td class="file"><xsl:value-of select="filename"/></td>
              <td><xsl:value-of select="submitter"/></td>
              <td class="number"><xsl:value-of select="filesize"/></td>
              <td class="action"><a href="{cancelURI}">Cancel</a></td>
            </tr>
          </xsl:for-each>
        </table>
      </xsl:if>

      <xsl:if test="finishedtask">
        <h2>Done</h2>
        <table>
          <tr>
            <th>Level</th><th>From</th><th/><th>Result</th><th class="number">Time</th><th class="number">At</th>
          </tr>
          <xsl:for-each select="finishedtask">
            <xsl:sort select="position()" data-type="number" order="descending"/>
            <tr>
              <td class="file"><xsl:value-of select="filename"/></td>
              <td><xsl:value-of select="submitter"/></td>
              <td class="{status}"><xsl:value-of select="status"/></td>
              <td class="file">
                <xsl:value-of select="outputfile"/>
                <xsl:if test="reason"><div class="failed"><xsl:value-of select="reason"/></div></xsl:if>
              </td>
              <td class="number"><xsl:value-of select="rendertime"/></td>
              <td class="number"><xsl:value-of select="finishtime"/></td>
            </tr>
          </xsl:for-each>
        </table>
      </xsl:if>
    </body>
  </html>
</xsl:template>

<xsl:template match="currenttask">
  <h2><xsl:value-of select="filename"/></h2>
  <table>
    <tr><th>From</th><td><xsl:value-of select="submitter"/></td></tr>
    <tr><th>For</th><td><xsl:value-of select="elapsed"/></td></tr>
    <xsl:if test="totalenergy">
      <tr>
        <th>Light in the queue</th>
        <td><xsl:value-of select="residual"/> of <xsl:value-of select="totalenergy"/></td>
      </tr>
      <tr>
        <th>Quality</th>
        <td>
          viewport <xsl:value-of select="viewport"/>, at most <xsl:value-of select="maxenergypershoot"/> a shot,
          stops at <xsl:value-of select="stopat"/><xsl:if test="portals = 'NO'">, no light through portals</xsl:if>
        </td>
      </tr>
    </xsl:if>
    <xsl:if test="not(totalenergy)"><tr><th>Now</th><td>the level is being converted</td></tr></xsl:if>
  </table>
  <p><a href="{cancelURI}">Cancel</a></p>
</xsl:template>

</xsl:stylesheet>
